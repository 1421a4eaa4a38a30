#pragma once

#include "rtc/src/Common/net/NetUdpListenI.h"

#include <atomic>

namespace Common {

/// One peer of a UDP socket, which made it and keeps its receiver.
class NetUdpConnI final : public NetSender {
public:
    NetUdpConnI(const Handle<NetUdpListenI>& socket, const net_addr& remote) : _socket(socket), _remote(remote) {}
    ~NetUdpConnI() override { close(); }

    using NetSender::send;
    int send(const Stream& data) override;
    int send(const unsigned char* data, int len) override;
    void close() override;
    bool canSend() override { return true; }
    String getProtocol() override { return "udp"; }
    int getSocket() override { return _closed ? 0 : _socket->getSocket(); }
    bool getLocal(String& host, int& port) override { return !_closed && _socket->getLocal(host, port); }
    bool getRemote(String& host, int& port) override { return !_closed && net_addr_to_text(_remote, host, port); }

private:
    const Handle<NetUdpListenI> _socket;
    const net_addr _remote;
    std::atomic<bool> _closed = false;
};

} // namespace Common
