#pragma once

#include "rtc/src/Common/net/NetSocket.h"

#include <mutex>
#include <unordered_map>

namespace Common {

class NetUdpConnI;

/// A UDP socket that sorts datagrams by their source into one connection for each peer. It is open while it listens or
/// has a connection; as a sender it stands for the listening role only.
class NetUdpListenI final : public NetSocket {
public:
    using Bytes = std::span<const unsigned char>;
    using Pieces = std::span<iovec>;

    /// With this many connections strangers are turned away: a source address costs its forger nothing, and us the
    /// memory of a connection until that times out.
    static constexpr size_t MaxPeers = 10'000;

    /// A socket that neither listens nor has a connection yet; empty on failure.
    static Handle<NetUdpListenI> open(const std::shared_ptr<NetContext>& context, const net_addr& local);

    /// The address that was asked for, with the port that it got.
    const net_addr& local() const { return _local; }
    bool closed() const { return _entity.removed(); }

    /// Starts offering new peers to `receiver`; false when closed or listening already.
    bool attachReceiver(const Handle<NetReceiver>& receiver);
    /// Empty when closed, or when the peer has a connection already.
    Handle<NetUdpConnI> createConn(const net_addr& remote, const Handle<NetReceiver>& receiver);
    void removeConn(const net_addr& remote);

    /// Sends a datagram through the emulator; its size, or -1.
    int sendTo(const net_addr& remote, Pieces datagram);

    /// Stops listening.
    void close() override;
    String getProtocol() override { return "udp"; }

    void onRead() override;
    void closeOnError() override;

private:
    struct Peer {
        uint64_t serial; ///< tells it from a later connection to the same address, and orders the notices
        Handle<NetReceiver> receiver;
    };

    NetUdpListenI(const std::shared_ptr<NetContext>& context, Descriptor socket, const net_addr& local)
        : NetSocket(context, std::move(socket)), _local(local) {}

    int sendNow(const net_addr& remote, Pieces datagram);
    int sendEmulated(const net_addr& remote, Pieces datagram);
    void deliver(const Handle<NetReceiver>& receiver, Bytes datagram);
    /// Who gets the datagrams of `source`; a stranger is offered to the listening receiver.
    Handle<NetReceiver> receiverOf(const net_addr& source);
    bool admit(const net_addr& source, uint64_t serial, const Handle<NetReceiver>& receiver);

    // These two need the lock.
    Handle<NetUdpConnI> addPeer(const net_addr& remote, const Handle<NetReceiver>& receiver);
    void closeIfUnused();

    const net_addr _local;

    std::mutex _mutex;
    bool _listening = false;
    Handle<NetReceiver> _receiver;
    std::unordered_map<net_addr, Peer, net_addr::Hash> _mapConns;
    uint64_t _lastSerial = 0;
};

} // namespace Common
