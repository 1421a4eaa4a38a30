#include "rtc/src/Common/net/NetUdpListenI.h"

#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/Common/net/NetUdpConnI.h"
#include "rtc/src/Common/net/Sockets.h"

#include <map>

namespace Common {
namespace {

constexpr int SocketBufferBytes = 1024 * 1024;

/// Room for the datagrams of one system call. The system cuts a longer one off.
struct Datagrams {
    static constexpr size_t Count = 16;
    static constexpr size_t MaxBytes = 2048;

    Datagrams() {
        for (size_t i = 0; i < Count; ++i) {
            pieces[i] = {bytes[i].data(), MaxBytes};
            msghdr& header = messages[i].msg_hdr;
            header.msg_name = sources[i].data();
            header.msg_namelen = net_addr::Capacity;
            header.msg_iov = &pieces[i];
            header.msg_iovlen = 1;
        }
    }

    std::array<mmsghdr, Count> messages{};
    std::array<iovec, Count> pieces;
    std::array<net_addr, Count> sources;
    std::array<std::array<unsigned char, MaxBytes>, Count> bytes;
};

} // namespace

Handle<NetUdpListenI> NetUdpListenI::open(const std::shared_ptr<NetContext>& context, const net_addr& local) {
    Descriptor socket = socket_open(SOCK_DGRAM, local);
    if (!socket)
        return {};
    socket_set_buffers(socket.get(), SocketBufferBytes, SocketBufferBytes);
    net_addr bound = local;
    bound.setPort(socket_bound_addr(socket.get()).port());
    const Handle<NetUdpListenI> result = new NetUdpListenI(context, std::move(socket), bound);
    return result->_entity.watch(*result, false, "net_udp_open") ? result : nullptr;
}

bool NetUdpListenI::attachReceiver(const Handle<NetReceiver>& receiver) {
    const std::lock_guard lock(_mutex);
    if (closed() || _listening)
        return false;
    _listening = true;
    _receiver = receiver;
    return true;
}

Handle<NetUdpConnI> NetUdpListenI::createConn(const net_addr& remote, const Handle<NetReceiver>& receiver) {
    const std::lock_guard lock(_mutex);
    return closed() || _mapConns.contains(remote) ? nullptr : addPeer(remote, receiver);
}

Handle<NetUdpConnI> NetUdpListenI::addPeer(const net_addr& remote, const Handle<NetReceiver>& receiver) {
    _mapConns.emplace(remote, Peer{++_lastSerial, receiver});
    return makeHandle<NetUdpConnI>(this, remote);
}

void NetUdpListenI::removeConn(const net_addr& remote) {
    decltype(_mapConns)::node_type releasedAfterUnlock;
    const std::lock_guard lock(_mutex);
    releasedAfterUnlock = _mapConns.extract(remote);
    closeIfUnused();
}

void NetUdpListenI::close() {
    Handle<NetReceiver> releasedAfterUnlock;
    const std::lock_guard lock(_mutex);
    releasedAfterUnlock = std::exchange(_receiver, nullptr);
    _listening = false;
    closeIfUnused();
}

void NetUdpListenI::closeIfUnused() {
    if (!_listening && _mapConns.empty())
        _entity.close();
}

void NetUdpListenI::closeOnError() {
    const std::lock_guard lock(_mutex);
    _entity.close();
    _listening = false;
    _context->notices.post(NetNotices::ConnClose, std::exchange(_receiver, nullptr));

    std::map<uint64_t, Handle<NetReceiver>> oldestFirst;
    for (auto& [remote, peer] : _mapConns)
        oldestFirst[peer.serial] = std::move(peer.receiver);
    _mapConns.clear();
    for (auto& [serial, receiver] : oldestFirst)
        _context->notices.post(NetNotices::ConnClose, std::move(receiver));
}

int NetUdpListenI::sendTo(const net_addr& remote, Pieces datagram) {
    const int sent =
        _context->emulator.sendSide().active() ? sendEmulated(remote, datagram) : sendNow(remote, datagram);
    if (sent > 0)
        _context->sent.count(sent + TrafficMeter::UdpHeaders);
    return sent;
}

int NetUdpListenI::sendNow(const net_addr& remote, Pieces datagram) {
    const int sent = _entity.sendTo(datagram, remote);
    if (sent < 0 && closed())
        closeOnError();
    return sent;
}

int NetUdpListenI::sendEmulated(const net_addr& remote, Pieces datagram) {
    if (closed())
        return -1;
    std::string copy;
    for (const iovec& piece : datagram)
        copy.append(static_cast<const char*>(piece.iov_base), piece.iov_len);
    const int size = static_cast<int>(copy.size());
    auto arrive = [self = Handle<NetUdpListenI>(this), remote, copy = std::move(copy)]() mutable {
        iovec whole{copy.data(), copy.size()};
        self->sendNow(remote, {&whole, 1});
    };
    return _context->emulator.sendSide().carry(size, std::move(arrive)) ? size : -1;
}

void NetUdpListenI::onRead() {
    Datagrams datagrams;
    const int count = _entity.recvFrom(datagrams.messages);
    if (count < 0 && closed())
        closeOnError();
    for (int i = 0; i < count; ++i) {
        const unsigned size = datagrams.messages[i].msg_len;
        if (size == 0)
            continue;
        _context->received.count(static_cast<int>(size) + TrafficMeter::UdpHeaders);
        // One peer's failure must not cost the others their datagrams.
        guarded("receiver", [&] {
            if (const Handle<NetReceiver> receiver = receiverOf(datagrams.sources[i]))
                deliver(receiver, {datagrams.bytes[i].data(), size});
        });
    }
}

void NetUdpListenI::deliver(const Handle<NetReceiver>& receiver, Bytes datagram) {
    const int size = static_cast<int>(datagram.size());
    EmulatedLink& link = _context->emulator.recvSide();
    if (!link.active()) {
        receiver->recvData(0, 0, datagram.data(), size);
        return;
    }
    link.carry(size, [receiver, size, copy = std::vector(datagram.begin(), datagram.end())] {
        receiver->recvData(0, 0, copy.data(), size);
    });
}

Handle<NetReceiver> NetUdpListenI::receiverOf(const net_addr& source) {
    std::unique_lock lock(_mutex);
    if (const auto peer = _mapConns.find(source); peer != _mapConns.end())
        return peer->second.receiver;
    if (!_receiver)
        return {};
    if (_mapConns.size() >= MaxPeers) {
        lock.unlock();
        logNetwork(LogWarning, "udp too many peers");
        return {};
    }
    const Handle<NetReceiver> listening = _receiver;
    const Handle<NetUdpConnI> conn = addPeer(source, {});
    const uint64_t serial = _lastSerial;
    lock.unlock();

    const Handle<NetReceiver> receiver = listening->recvConnection(conn);
    if (!receiver) {
        logNetwork(LogWarning, "udp recvConnection failed");
        conn->close();
        return {};
    }
    if (!admit(source, serial, receiver))
        return {};
    logNetwork(LogDebug, "udp recvConnection from:", source.text());
    return receiver;
}

bool NetUdpListenI::admit(const net_addr& source, uint64_t serial, const Handle<NetReceiver>& receiver) {
    const std::lock_guard lock(_mutex);
    const auto peer = _mapConns.find(source);
    const bool stillOpen = peer != _mapConns.end() && peer->second.serial == serial;
    if (stillOpen)
        peer->second.receiver = receiver;
    _context->notices.post(stillOpen ? NetNotices::ConnReady : NetNotices::ConnClose, receiver);
    return stillOpen;
}

} // namespace Common
