#pragma once

#include "Common/Connection.h"
#include "rtc/external/src/Client/core/ClientCore.h"

#include <atomic>

namespace Client {

/// Tells the client's listener about the socket of a login connection.
class SocketWatcher final : public Common::ConnectionListener {
public:
    explicit SocketWatcher(const Handle<ClientListener>& listener) : _listener(listener) {}

    void onConnected(const Handle<Common::Connection>& connection) override;
    void onDisconnected(const Handle<Common::Connection>& connection) override;

private:
    const Handle<ClientListener> _listener;
    std::atomic<int> _socket = -1;
};

} // namespace Client
