#pragma once

#include "Common/Endpoint.h"
#include "Common/Net.h"

#include <mutex>
#include <optional>

namespace Common {

class AdapterI;

/// One endpoint of an adapter: finds a port, listens, and makes a connection of each peer that comes.
class AdapterEndpoinI final : public NetReceiver {
public:
    AdapterEndpoinI(const Handle<AdapterI>& adapter, Endpoint endpoint);

    /// Listens, unless it does already.
    void checkListen();
    void close();
    /// With the address that it really has; nothing while it isn't listening.
    std::optional<Endpoint> getEndpoint() const;

private:
    Handle<NetReceiver> recvConnection(const Handle<NetSender>& sender) override;
    void onConnClose() override;

    bool choosePortAndListen();
    bool listenOn(int port);
    void closeListeners();
    void logFault(const char* what) const;

    const Handle<AdapterI> _adapter;
    const String _configuredHost;
    const bool _scrambled;
    const int _zipThreshold;
    int _minPort;
    int _maxPort;

    mutable std::mutex _mutex;
    Endpoint _endpoint;
    Handle<NetSender> _listener;
    Handle<NetSender> _pairListener; ///< TCP on the same port, for peers whose UDP doesn't get through
};

} // namespace Common
