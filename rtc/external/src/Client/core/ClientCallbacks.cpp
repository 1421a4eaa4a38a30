// What the client's own agents and the cloud tell it.
#include "Common/Connection.h"
#include "rtc/external/src/Client/core/ClientI.h"

namespace Client {

void ClientI::onSendRequest(const Handle<ObjectAgent>& agent, const String& command) {
    const Lock lock(*this);
    if (!_session.hasAgent(agent))
        return;
    logDebug("onSendRequest:" + command);
    hurry();
}

void ClientI::onChangeConnection(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection) {
    if (!connection || connection->isReleased())
        return;
    const Lock lock(*this);
    if (_login.adopt(agent, connection) || _session.adopt(agent, connection))
        afterUnlock([this, connection] { connection->addServer("Client", this); });
}

bool ClientI::onFailure(const Handle<ObjectAgent>& agent, const Handle<Common::FailedCall>& call) {
    if (!call->reason().startsWith("token-error"))
        return false;
    const Lock lock(*this);
    if (!_session.hasAgent(agent) || !_login.renew())
        return false;
    logDebug("call refused");
    _refusedCalls.keep(agent, call);
    return true;
}

bool ClientI::disconnect(const Call&, const String& clientId) {
    const Lock lock(*this);
    logDebug("recv disconnect:" + _properties.clientId() + ":" + clientId);
    if (clientId != _properties.clientId())
        _login.giveWay();
    return true;
}

bool ClientI::checkAlive(const Call&) {
    logDebug("recv checkAlive");
    const Lock lock(*this);
    if (isConnected())
        _keepAlive.noteSignOfLife();
    return isConnected();
}

void ClientI::moreRequest_begin(const Call& call, const long long& position, const StrStrMap& params) {
    if (!acknowledge(call, position, params))
        return logDebug("moreRequest_begin:" + String(int(position)));
    logDebug("moreRequest_begin:" + String(position));
    const Lock lock(*this);
    _requests.updatePosition(position);
    tellListener([](ClientListener& told) {
        logDebug("onMoreRequest");
        told.onMoreRequest();
    });
}

/// Answers the call now, or when its notification has been dealt with. False for a notification that is repeated.
bool ClientI::acknowledge(const Call& call, long long position, const StrStrMap& params) {
    const Lock lock(*this);
    if (params.empty() || !listener) {
        afterUnlock([call] { moreRequest_end(call, true); });
        return true;
    }
    if (!_notifications.add(position, call))
        return false;
    tellListener([this, position, params](ClientListener& told) {
        logDebug("onNotification_begin");
        if (told.onNotification_begin(position, params))
            onNotification_end(position);
    });
    return true;
}

bool ClientI::recvOnlineMessage(const Call&, const String& name, const StrStrMap& params, const Stream& data) {
    Handle<MessageReceiver> receiver;
    {
        const Lock lock(*this);
        receiver = _receivers.find(name);
    }
    if (!receiver) {
        logWarning("recvOnlineMessage no receiver:" + name);
        return false;
    }
    logDebug("recvOnlineMessage:" + name);
    receiver->onOnlineMessage(name, params, data);
    return true;
}

bool ClientI::moreOfflineMessages(const Call&, const long long& position) {
    logDebug("moreOfflineMessages:" + String(position));
    const Lock lock(*this);
    _offlineMessages.updateLast(position);
    return true;
}

} // namespace Client
