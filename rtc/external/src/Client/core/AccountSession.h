#pragma once

#include "rtc/external/src/Client/core/RouterCheck.h"

#include <set>

namespace Client {

/// What a login by password yields and a login by token keeps: the user id, the token and the session router, and
/// the agents whose calls go through that router with that token.
class AccountSession {
public:
    explicit AccountSession(ClientCore& core) : _core(core), _check(core) {}

    /// Replaces the session that there was. False when `router` is no object id.
    bool open(const String& userId, const String& sessionId, const String& token, const String& router);
    /// The agents stay, without a token.
    void clear();

    const String& userId() const { return _userId; }
    const String& token() const { return _token; }
    /// Both are empty without a session.
    const Handle<ObjectAgent>& router() const { return _router; }
    const Handle<ObjectAgent>& agent() const { return _agent; }
    /// From now on the agent's calls carry the token.
    void authorise(ObjectAgent& agent) const { agent.setParams(_callParams); }
    /// To be called when the network is known to work: a silent router then gets a new connection.
    void checkRouter();
    /// Drops the connection of a router that has not answered.
    void checkConnection();
    /// True when this is a new connection of the router.
    bool adopt(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection);

    Handle<ObjectAgent> createAgent(const String& objectId);
    Handle<ObjectAgent> createAgent(const Common::ObjectId& objectId);
    void removeAgent(const Handle<ObjectAgent>& agent);
    bool hasAgent(const Handle<ObjectAgent>& agent) const { return _agents.contains(agent); }
    void removeAgents();

private:
    Handle<ObjectAgent> enter(const Handle<ObjectAgent>& agent, const String& idText);
    void route(ObjectAgent& agent) const;

    ClientCore& _core;
    String _userId;
    String _token;
    Handle<ObjectAgent> _router;
    Handle<Common::Connection> _routerConnection;
    RouterCheck _check;
    Handle<Common::CallParams> _callParams;
    Handle<ObjectAgent> _agent;
    std::set<Handle<ObjectAgent>> _agents;
};

} // namespace Client
