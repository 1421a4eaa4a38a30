#include "rtc/external/src/Client/core/AccountSession.h"

#include "Common/ObjectId.h"

namespace Client {

// An agent's settings are plain stores that call nobody, so they are made under the lock: an agent that is created
// while a login succeeds gets router and token from one side or the other.

bool AccountSession::open(const String& userId, const String& sessionId, const String& token, const String& router) {
    clear();
    _router = _core.createDirectAgent(router);
    if (!_router)
        return false;
    _userId = userId;
    _token = token;
    _callParams = Common::CallParams::create({{"token", token}});
    _router->setAgentListener(&_core);
    authorise(*_router);
    for (const Handle<ObjectAgent>& agent : _agents)
        route(*agent);

    Common::ObjectId id;
    id.categories = {"#Session", userId};
    id.identity = sessionId;
    _agent = createAgent(id);
    return true;
}

void AccountSession::clear() {
    _userId.clear();
    _token.clear();
    if (const Handle<ObjectAgent> router = std::move(_router))
        router->setAgentListener(nullptr);
    if (const Handle<Common::CallParams> params = std::move(_callParams))
        params->clear();
    if (const Handle<ObjectAgent> agent = std::move(_agent))
        removeAgent(agent);
    _check.cancel();
    _core.release(_routerConnection);
}

void AccountSession::checkRouter() {
    if (_routerConnection)
        _check.start(_router);
}

void AccountSession::checkConnection() {
    if (!_check.takeFailure())
        return;
    logDebug("router connection silent");
    _core.release(_routerConnection);
}

bool AccountSession::adopt(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection) {
    if (agent != _router || connection == _routerConnection)
        return false;
    _routerConnection = connection;
    _check.cancel();
    logDebug("router connection changed");
    return true;
}

Handle<ObjectAgent> AccountSession::createAgent(const String& objectId) {
    return enter(_core.application ? _core.application->createAgent(objectId, false) : nullptr, objectId);
}

Handle<ObjectAgent> AccountSession::createAgent(const Common::ObjectId& objectId) {
    return enter(_core.application ? _core.application->createAgent(objectId, false) : nullptr,
                 Common::encodeObjectId(objectId));
}

Handle<ObjectAgent> AccountSession::enter(const Handle<ObjectAgent>& agent, const String& idText) {
    if (!agent) {
        logError("createAgent failed:" + idText);
        return nullptr;
    }
    agent->setNetworkErrorRetry(NetworkErrorRetry);
    agent->setAgentListener(&_core);
    if (_router)
        route(*agent);
    _agents.insert(agent);
    logDebug("createAgent success:" + idText + ":" + String(_agents.size()));
    return agent;
}

void AccountSession::route(ObjectAgent& agent) const {
    agent.setRouter(_router);
    authorise(agent);
}

void AccountSession::removeAgent(const Handle<ObjectAgent>& agent) {
    if (_agents.erase(agent))
        _core.afterUnlock([agent] { agent->setAgentListener(nullptr); });
    logDebug("removeAgent:" + String(_agents.size()));
}

void AccountSession::removeAgents() {
    _core.afterUnlock([agents = std::exchange(_agents, {})] {
        for (const Handle<ObjectAgent>& agent : agents)
            agent->setAgentListener(nullptr);
    });
}

} // namespace Client
