// When the client wants to be logged in, and how a login ends. The attempts are in LoginAttempt.cpp.
#include "rtc/external/src/Client/core/Login.h"

#include "Common/Random.h"
#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/Client/core/SocketWatcher.h"

using AccessRouter::AccessRouterAgent;

namespace Client {
namespace {

// The clients of a router that has gone must not all come back at once.
constexpr unsigned ReturnDelay = 500;
constexpr unsigned ReturnSpread = 6000;
// A service that goes on refusing a good token must not keep us logging in.
constexpr unsigned RenewalInterval = 60'000;

} // namespace

Login::Login(ClientCore& core, Listener& listener, Provisioning& provisioning, AccountSession& session,
             Properties& properties, KeepAlive& keepAlive)
    : _core(core), _listener(listener), _provisioning(provisioning), _session(session), _properties(properties),
      _keepAlive(keepAlive) {}

std::optional<Login::State> Login::takeChange() {
    return std::exchange(_reported, _state.status) == _state.status ? std::nullopt : std::optional(_state);
}

void Login::start(const String& account, const String& sessionId, const String& password) {
    if (_started)
        stop();
    _account = account;
    _accountId.clear();
    _sessionId = sessionId;
    _password = password;
    _started = _firstLogin = true;
    _loggedOut = false;
    _retry.delay = 0;
    expectOutcome();
}

// A near cloud answers between two ticks, and the caller waits for this outcome even if it is like the last.
void Login::expectOutcome() {
    if (_reported != StatusIdle)
        _reported.reset();
}

void Login::stop() {
    logDebug("stopConnect");
    _started = false;
    drop();
    clearSession();
}

bool Login::logout() {
    _loggedOut = true;
    drop();
    expectOutcome();
    if (!_session.router()) {
        rest({StatusFailed, ReasonLogoutFailed});
        return false;
    }
    const auto onReply = [this, client = Handle<ClientCore>(&_core),
                          token = _session.token()](int result, const Handle<IputStream>& reply) {
        const ClientCore::Lock lock(*client);
        if (token == _session.token())
            onLogout(AccessRouterAgent::logout_end(result, reply));
    };
    _core.afterUnlock([router = AccessRouterAgent(_session.router()), done = Common::makeAsync(onReply)] {
        router.logout_begin(done);
    });
    return true;
}

void Login::onLogout(bool accepted) {
    if (accepted)
        clearSession();
    rest(accepted ? State{StatusLoggedOut} : State{StatusFailed, ReasonLogoutFailed});
}

bool Login::checkConnection() {
    if (!isConnected())
        return false;
    if (!_tie || _tie.connection()->isReleased()) {
        logDebug("login connection released");
        drop();
        _retry.wait(ReturnDelay + Common::getRand(ReturnSpread));
    } else if (_tie.isLost()) {
        logDebug("login connection lost");
        // The next login goes over it too: a new one would begin with UDP again, which may have just been blocked.
        _state = {};
    } else if (_check.takeFailure()) {
        logDebug("login connection silent");
        drop();
    } else if (_keepAlive.hasExpired()) {
        logDebug("keepAlive timeout");
        drop();
    }
    return isConnected();
}

bool Login::adopt(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection) {
    if (agent != _agent || connection == _connection)
        return false;
    _connection = connection;
    if (_core.listener) {
        _core.afterUnlock([connection, watcher = Common::makeHandle<SocketWatcher>(_core.listener)] {
            connection->setListener(watcher);
        });
    }
    logDebug("login connection changed");
    return true;
}

void Login::drop() {
    _state = {};
    _call.cancel();
    _check.cancel();
    if (const Handle<ObjectAgent> agent = std::move(_agent))
        agent->cancelRqsts();
    _tie = {};
    _core.release(_connection);
    _router.clear();
}

void Login::startOver() {
    drop();
    _retry.delay = 0;
    _keepAlive.forgetSignOfLife();
}

void Login::giveWay() {
    if (_state.status == StatusLoggedOut)
        return;
    drop();
    clearSession();
    rest({StatusDisconnected});
}

void Login::onNetworkChanged() {
    if (isWanted())
        drop();
}

bool Login::renew() {
    if (isConnected() && _renewal.restartAfter(RenewalInterval))
        _state = {};
    return hurry();
}

bool Login::hurry() {
    const bool applies = isWanted() && (_state.reason == ReasonNone || _state.reason == ReasonNetwork);
    if (applies)
        _retry.delay = 0;
    return applies;
}

void Login::resetBackgroundPace() {
    _backgroundAttempt = Stopwatch::due();
    _backgroundSkips = 0;
}

bool Login::isWanted() const {
    return _started && !_loggedOut && _state.status != StatusDisconnected;
}

void Login::clearSession() {
    _lastRouter.clear();
    _session.clear();
    _listener.onSessionCleared();
}

void Login::rest(State state) {
    _state = state;
    _retry.wait(Backoff::Longest);
}

} // namespace Client
