#include "rtc/src/Common/net/NetEntity.h"

#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/Common/net/Sockets.h"

#include <mutex>

namespace Common {
namespace {

/// Other errors of a UDP socket concern one datagram or one peer.
bool endsUdpSocket(int error) {
    return error == EBADF || error == EPIPE || error == ENOTSOCK || error == ENOTCONN;
}

msghdr messageOf(std::span<iovec> pieces) {
    msghdr message{};
    message.msg_iov = pieces.data();
    message.msg_iovlen = pieces.size();
    return message;
}

} // namespace

bool net_entity::watch(NetListener& owner, bool wantWrite, const char* caller) {
    const int error = _poll.add(_socket.get(), owner, wantWrite, _key);
    if (error != 0)
        logNetwork(LogError, caller, " net_ctrl error:", error);
    return error == 0;
}

void net_entity::close() {
    _removed = true;
    const std::lock_guard lock(_inUse);
    _poll.remove(_key);
    _socket.close();
}

template <class Call>
net_entity::Outcome net_entity::transfer(const Call& call) {
    return use(Outcome{-1, 0}, [&](int fd) {
        const int count = static_cast<int>(uninterrupted([&] { return call(fd); }));
        return Outcome{count, count < 0 ? errno : 0};
    });
}

Descriptor net_entity::accept() {
    int error = 0;
    Descriptor accepted = use(Descriptor(), [&](int fd) { return socket_accept(fd, error); });
    // The peer stays in the backlog, so the listener would be ready again at once.
    if (error == EMFILE || error == ENFILE || error == ENOBUFS || error == ENOMEM)
        _poll.suspend(_key);
    return accepted;
}

int net_entity::send(std::span<iovec> pieces, const net_addr& remote) {
    const msghdr message = messageOf(pieces);
    const auto [count, error] = transfer([&](int fd) { return sendmsg(fd, &message, MSG_NOSIGNAL); });
    if (error != 0 && !wouldBlock(error) && error != ENOTCONN) {
        logNetwork(LogDebug, "net_tcp_send_error:", error, ", remote:", remote.text());
        _removed = true;
    }
    return count;
}

int net_entity::recv(std::span<unsigned char> buffer, const net_addr& remote) {
    const auto [count, error] = transfer([&](int fd) { return ::recv(fd, buffer.data(), buffer.size(), 0); });
    if (count > 0)
        return count;
    // Even "try again" ends it: a socket that is reported readable and gives nothing would spin the poll thread.
    if (!_removed.exchange(true))
        logNetwork(LogDebug, "net_tcp_recv_error:", error, ", remote:", remote.text());
    return -1;
}

int net_entity::sendTo(std::span<iovec> datagram, const net_addr& to) {
    const auto [count, error] = transfer([&](int fd) {
        // The system has less to fetch for this form.
        if (datagram.size() == 1)
            return sendto(fd, datagram[0].iov_base, datagram[0].iov_len, MSG_NOSIGNAL, to.data(), to.size());
        msghdr message = messageOf(datagram);
        message.msg_name = const_cast<sockaddr*>(to.data());
        message.msg_namelen = to.size();
        return sendmsg(fd, &message, MSG_NOSIGNAL);
    });
    if (count > 0)
        _sent.store(true, std::memory_order_relaxed);
    if (error != 0)
        logNetwork(LogDebug, "net_udp_send_error:", error);
    if (endsUdpSocket(error))
        _removed = true;
    return count;
}

int net_entity::recvFrom(std::span<mmsghdr> messages) {
    const auto [count, error] =
        transfer([&](int fd) { return recvmmsg(fd, messages.data(), messages.size(), 0, nullptr); });
    if (endsUdpSocket(error)) {
        logNetwork(LogInfo, "net_udp_recv_error:", error, ", close");
        _removed = true;
    } else if (error != 0 && !wouldBlock(error) && !_sent.exchange(false)) {
        // An error after a send is the network's answer to it; one out of the blue may come again and again. Finding
        // nothing is no error: a datagram with a wrong checksum is announced, and only dropped when it is read.
        logNetwork(LogDebug, "net_udp_recv_error:", error);
        _poll.suspend(_key);
    }
    return count;
}

} // namespace Common
