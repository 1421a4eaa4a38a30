#pragma once

#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/KeepAlive.h"
#include "rtc/external/src/Client/core/Properties.h"
#include "rtc/external/src/Client/core/Provisioning.h"
#include "rtc/external/src/Client/core/RouterCheck.h"
#include "rtc/external/src/Client/media/ServerTie.h"

#include <optional>

namespace Client {

/// Gets the client logged in and keeps it so: by challenge and password (login1), or by the token while that is young
/// (login2). It owns the status.
class Login {
public:
    class Listener {
    public:
        virtual void onLoggedIn(long long requestPosition) = 0;
        virtual void onSessionCleared() = 0;

    protected:
        ~Listener() = default;
    };

    struct State {
        Status status = StatusIdle;
        Reason reason = ReasonNone;
    };

    Login(ClientCore& core, Listener& listener, Provisioning& provisioning, AccountSession& session,
          Properties& properties, KeepAlive& keepAlive);

    State state() const { return _state; }
    bool isConnected() const { return _state.status == StatusConnected; }
    /// The state, if its status has not been reported yet.
    std::optional<State> takeChange();
    const String& accountId() const { return _accountId; }
    const String& sessionId() const { return _sessionId; }
    /// Of the router that has the login; empty while there is none.
    const Handle<ObjectAgent>& agent() const { return _agent; }

    void start(const String& account, const String& sessionId, const String& password);
    void stop();
    bool logout();

    /// Makes an attempt when one is due.
    void check();
    /// Drops a login that its router has lost, or whose router has fallen silent; true while connected.
    bool checkConnection();
    /// To be called when the network is known to work: a silent router is then logged in to over a new connection.
    void checkRouter() { _check.start(_agent); }
    /// True when this is a new connection of the login.
    bool adopt(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection);

    /// Gives up the login or the attempt at it; the session stays, for the next.
    void drop();
    /// Logs in again at once, by password.
    void startOver();
    /// Another device has taken the login over.
    void giveWay();
    void onNetworkChanged();
    /// To be called when a service has refused the token. Logs in again by it, so that the router judges it, unless
    /// that has just been done. False when there is no login, and none to come.
    bool renew();
    /// Ends the wait for the next attempt unless the cloud has refused; false when there is nothing to hurry.
    bool hurry();
    void resetBackgroundPace();

private:
    // LoginAttempt.cpp
    void attemptByPassword(bool forced);
    bool requestChallenge(std::size_t firstRouter);
    void onChallenge(std::size_t router, int result, const Handle<IputStream>& reply);
    void sendProof(const String& challenge);
    void onLogin1(int result, const Handle<IputStream>& reply);
    bool sendToken();
    void onLogin2(unsigned movesBefore, int result, const Handle<IputStream>& reply);
    /// Leaves the connection to another router.
    bool turnTo(const String& router);
    void succeed(long long requestPosition);
    void fail(const String& reason);

    bool isWanted() const;
    void onLogout(bool accepted);
    void expectOutcome();
    void clearSession();
    void rest(State state);

    ClientCore& _core;
    Listener& _listener;
    Provisioning& _provisioning;
    AccountSession& _session;
    Properties& _properties;
    KeepAlive& _keepAlive;

    String _account;
    String _accountId;
    String _sessionId;
    String _password;
    bool _started = false;
    bool _firstLogin = false; ///< no login by password has succeeded since the start
    bool _loggedOut = false;

    State _state;
    std::optional<Status> _reported = StatusIdle;
    Backoff _retry;
    Stopwatch _renewal = Stopwatch::due();
    Stopwatch _backgroundAttempt = Stopwatch::due();
    int _backgroundSkips = 0;

    CallSlot _call{_core};
    String _router; ///< the one that is being logged in to, with its agent and connection
    Handle<ObjectAgent> _agent;
    Handle<Common::Connection> _connection;
    ServerTie _tie;
    RouterCheck _check{_core};
    String _lastRouter; ///< the one that knows the token
};

} // namespace Client
