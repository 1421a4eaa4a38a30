// One attempt to log in, from the choice of its kind to its success or failure.
#include "Common/Random.h"
#include "Common/Util.h"
#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/Client/core/Login.h"

using AccessRouter::AccessRouterAgent;

namespace Client {
namespace {

constexpr unsigned DelayPerRouter = 1000;
constexpr unsigned BackgroundInterval = 180'000;
constexpr int BackgroundSkips = 2;
constexpr unsigned TokenLife = 3'300'000; // after the last sign of life
constexpr unsigned BusySpread = 300'000;

constexpr const char* NoAnswer = "agent-error";
constexpr const char* Incomplete = "inner-error";

Reason reasonOf(const String& text) {
    constexpr std::pair<const char*, Reason> Refusals[] = {
        {"domain-error", ReasonDomain},    {"account-error", ReasonAccount},
        {"pwd-error", ReasonAccount},      {"another-device-logined", ReasonAnotherDevice},
        {"server-busy", ReasonServerBusy},
    };
    for (const auto& [prefix, reason] : Refusals) {
        if (text.startsWith(prefix))
            return reason;
    }
    return ReasonNetwork;
}

} // namespace

void Login::check() {
    const auto routers = unsigned(_provisioning.routers().size());
    if (!_started || _loggedOut || isConnected() || _call.isOutstanding() || routers == 0 || !_retry.isDue())
        return;
    if (_keepAlive.isSparing() && !_backgroundAttempt.restartAfter(BackgroundInterval))
        return;
    _retry.countAttempt(DelayPerRouter * routers);

    // A login by token would not carry changed properties.
    const bool forced = _properties.areChanged() || _lastRouter.empty() || _keepAlive.sinceSignOfLife() >= TokenLife;
    if (forced || !sendToken())
        attemptByPassword(forced);
}

// While the client is sparing, only every third time, unless there is no other way.
void Login::attemptByPassword(bool forced) {
    if (_keepAlive.isSparing() && !forced && ++_backgroundSkips <= BackgroundSkips)
        return fail(NoAnswer);
    _backgroundSkips = 0;
    if (!requestChallenge(0))
        fail(NoAnswer);
}

bool Login::requestChallenge(std::size_t firstRouter) {
    const Common::StrVec& routers = _provisioning.routers();
    for (std::size_t index = firstRouter; index < routers.size(); ++index) {
        if (!turnTo(routers[index]))
            continue;
        _call.start([agent = AccessRouterAgent(_agent)](auto& done) { agent.allocRandom_begin(done); },
                    std::bind_front(&Login::onChallenge, this, index));
        logDebug("login1Step1 begin:" + _router);
        return true;
    }
    return false;
}

void Login::onChallenge(std::size_t router, int result, const Handle<IputStream>& reply) {
    if (String challenge; AccessRouterAgent::allocRandom_end(result, reply, challenge))
        return sendProof(challenge);

    const String reason = Common::getLastReason();
    logWarning("allocRandom failed:" + reason);
    if (reason.startsWith(NoAnswer)) {
        if (requestChallenge(router + 1))
            return;
        _provisioning.renewIfStale(_keepAlive.sinceSignOfLife());
    }
    fail(reason);
}

void Login::sendProof(const String& challenge) {
    _accountId = _account.startsWith("[") ? _account : "[" + _account + "@" + _provisioning.domain() + "]";
    // Should this attempt fail, one by token would leave the changes behind for good.
    if (_properties.areUnpublished())
        _lastRouter.clear();
    StrStrMap properties = _properties.takeForLogin();
    properties["__domain"] = _provisioning.config("DomainId");
    properties["__app"] = _provisioning.config("AppId");
    properties["__client"] = _properties.clientId();
    // Only the user takes the account away from another device, never an automatic login.
    if (!_firstLogin)
        properties["ForceFlag"] = "0";

    _tie = ServerTie(_connection, ServerTie::movesOf(_connection));
    _call.start([agent = AccessRouterAgent(_agent), account = _accountId, session = _sessionId,
                 proof = Common::md5Hex(challenge + _password),
                 properties](auto& done) { agent.login1_begin(done, account, session, proof, properties); },
                std::bind_front(&Login::onLogin1, this));
}

void Login::onLogin1(int result, const Handle<IputStream>& reply) {
    String userId, token, sessionRouter;
    long long position = 0;
    if (!AccessRouterAgent::login1_end(result, reply, userId, token, sessionRouter, position)) {
        logWarning("login1 failed:" + Common::getLastReason());
        return fail(Common::getLastReason());
    }
    logDebug("login1 successed:" + userId + ":" + String(int(position)));
    if (userId.empty() || token.empty() || sessionRouter.empty())
        return fail(Incomplete);

    _firstLogin = false;
    if (!_session.open(userId, _sessionId, token, sessionRouter)) {
        // Only a login by password names a session router: one by token would be connected without any.
        clearSession();
        return fail(Incomplete);
    }
    _lastRouter = _router;
    if (!_tie.isLost())
        return succeed(position);
    // The call was sent again over another connection. A challenge is good for one login, so the router has answered
    // from memory, and would call us over the first.
    sendToken();
}

bool Login::sendToken() {
    if (!turnTo(_lastRouter))
        return false;
    _call.start([agent = AccessRouterAgent(_agent),
                 token = _session.token()](auto& done) { agent.login2_begin(done, token, ServerTie::callParams()); },
                std::bind_front(&Login::onLogin2, this, ServerTie::movesOf(_connection)));
    logDebug("login2Step1 begin:" + _router);
    return true;
}

void Login::onLogin2(unsigned movesBefore, int result, const Handle<IputStream>& reply) {
    if (long long position = 0; AccessRouterAgent::login2_end(result, reply, position)) {
        logDebug("login2 successed:" + String(int(position)));
        _tie = ServerTie(_connection, movesBefore);
        return succeed(position);
    }
    const String reason = Common::getLastReason();
    logWarning("login2 failed:" + reason);
    const bool tokenRefused = reason.startsWith("token-error");
    if (tokenRefused)
        _lastRouter.clear();
    _retry.since.restart();
    drop();
    attemptByPassword(tokenRefused);
}

bool Login::turnTo(const String& router) {
    if (_router != router || !_connection || _connection->isReleased()) {
        _core.release(_connection);
        _router = router;
        _agent = _core.createDirectAgent(router);
        if (!_agent)
            return false;
        _agent->setAgentListener(&_core);
    }
    // Those of an earlier login have its token.
    _agent->setParams(nullptr);
    _state = {StatusConnecting};
    return true;
}

void Login::succeed(long long requestPosition) {
    _state = {StatusConnected};
    _retry.wait(0);
    _check.cancel();
    _session.authorise(*_agent);
    _keepAlive.noteSignOfLife();
    _listener.onLoggedIn(requestPosition);
}

void Login::fail(const String& reason) {
    drop();
    _state = {StatusFailed, reasonOf(reason)};
    if (_state.reason == ReasonNetwork)
        _retry.since.restart();
    else if (_state.reason == ReasonServerBusy)
        _retry.wait(std::max(_retry.delay, Common::getRand(BusySpread)));
    else
        _retry.wait(Backoff::Longest);
}

} // namespace Client
