#pragma once

#include "Common/Descriptor.h"
#include "Common/NetAddr.h"

#include <cerrno>

// Makes the system's sockets, all non-blocking. A failure is logged, and gives no descriptor or no address.
namespace Common {

/// A bound socket. When the machine has no such address, it is bound to the wildcard of that family instead.
Descriptor socket_open(int type, const net_addr& local);
Descriptor socket_tcp_listen(const net_addr& local);
/// The connection completes in the background. Closing it resets it.
Descriptor socket_tcp_conn(const net_addr& local, const net_addr& peer);
/// The next waiting connection; without one, `error` says why.
Descriptor socket_accept(int listenFd, int& error);

/// A size of 0 leaves that buffer as it is.
void socket_set_buffers(int fd, int sendBuf, int recvBuf);

net_addr socket_bound_addr(int fd);
/// The bound address, a wildcard replaced by the address that the machine routes outward from, if it has one.
net_addr socket_local_addr(int fd);
net_addr socket_peer_addr(int fd);

/// Whether the machine would know where to send a packet to `peer`. Nothing is sent or logged.
bool socket_has_route(const net_addr& peer);

/// How many bytes a TCP socket has taken that its peer hasn't confirmed.
int socket_unconfirmed(int fd);
/// The shortest that a TCP socket has measured of late, in ms.
int socket_round_trip(int fd);

inline bool wouldBlock(int error) {
    return error == EAGAIN || error == EINPROGRESS;
}

/// Repeats a system call that a signal interrupts, a few times.
template <class Call>
auto uninterrupted(const Call& call) {
    constexpr int MaxAttempts = 5;
    auto result = call();
    for (int attempt = 1; attempt < MaxAttempts && result < 0 && errno == EINTR; ++attempt)
        result = call();
    return result;
}

} // namespace Common
