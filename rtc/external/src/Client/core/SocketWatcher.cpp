#include "rtc/external/src/Client/core/SocketWatcher.h"

#include "Common/Net.h"

namespace Client {

void SocketWatcher::onConnected(const Handle<Common::Connection>& connection) {
    const Handle<Common::NetSender> sender = connection->getSender();
    const int socket = _socket = sender ? sender->getSocket() : -1;
    if (socket < 0)
        return;
    const bool kept = _listener->onVoipSocketOpened(socket);
    logDebug("voip socket opened:" + String(socket) + (kept ? ":success" : ":failed"));
}

void SocketWatcher::onDisconnected(const Handle<Common::Connection>&) {
    const int socket = _socket;
    if (socket < 0)
        return;
    _listener->onVoipSocketClosed(socket);
    logDebug("voip socket closed:" + String(socket));
}

} // namespace Client
