#include "rtc/src/Common/net/Sockets.h"

#include "rtc/src/Common/net/NetLog.h"

#include <linux/sockios.h>
#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

namespace Common {
namespace {

constexpr int SocketFlags = SOCK_NONBLOCK | SOCK_CLOEXEC;
constexpr int Backlog = 1024;

// Only the route to these is asked for and nothing is sent, so addresses reserved for documentation do.
constexpr std::string_view ProbeIpv4 = "192.0.2.1";
constexpr std::string_view ProbeIpv6 = "2001:db8::1";
constexpr int ProbePort = 80;

template <class Value>
void setOption(int fd, int level, int name, const Value& value) {
    setsockopt(fd, level, name, &value, sizeof value);
}

/// Logs why there is no socket, and leaves the reason in errno whatever the log does to it.
template <class... Details>
Descriptor fail(const char* text, int error, const Details&... details) {
    logNetwork(LogError, text, error, details...);
    errno = error;
    return {};
}

/// 0, or the error number.
int bindOrWildcard(int fd, const net_addr& local) {
    const auto bindTo = [fd](const net_addr& addr) { return bind(fd, addr.data(), addr.size()) == 0 ? 0 : errno; };
    const int error = bindTo(local);
    return error == 0 || local.isWildcard() ? error : bindTo(net_addr(local.family(), local.port()));
}

bool startConnect(const Descriptor& socket, const net_addr& peer, const char* caller) {
    const int error = connect(socket.get(), peer.data(), peer.size()) == 0 ? 0 : errno;
    if (error == 0 || error == EINPROGRESS)
        return true;
    logNetwork(LogError, caller, " connect error:", error, ", peer:", peer.text());
    return false;
}

net_addr askAddress(int fd, int (*ask)(int, sockaddr*, socklen_t*), const char* failure) {
    net_addr addr;
    socklen_t size = net_addr::Capacity;
    if (ask(fd, addr.data(), &size) != 0)
        logNetwork(LogWarning, failure, int{errno});
    return addr;
}

net_addr outwardAddress(int family) {
    const net_addr target = *net_addr_make(family == AF_INET ? ProbeIpv4 : ProbeIpv6, ProbePort);
    const Descriptor probe = socket_open(SOCK_DGRAM, net_addr(family, 0));
    return probe && startConnect(probe, target, "socket_udp_conn") ? socket_bound_addr(probe.get()) : net_addr();
}

} // namespace

Descriptor socket_open(int type, const net_addr& local) {
    Descriptor result(socket(local.family(), type | SocketFlags, 0));
    if (!result)
        return fail("socket_open socket error:", errno);
    // For datagrams Linux would let two processes bind one port, and the search for a free one needs the bind to fail.
    if (type == SOCK_STREAM && local.port() != 0)
        setOption(result.get(), SOL_SOCKET, SO_REUSEADDR, 1);

    // A socket that may have any port gets one at its first use.
    if (const int error = bindOrWildcard(result.get(), local); error != 0 && local.port() != 0)
        return fail("socket_open bind error:", error, ", local:", local.text());
    return result;
}

Descriptor socket_tcp_listen(const net_addr& local) {
    Descriptor result = socket_open(SOCK_STREAM, local);
    if (!result)
        return fail("socket_tcp_listen socket error:", errno);
    if (const int error = listen(result.get(), Backlog) == 0 ? 0 : errno)
        return fail("socket_tcp_listen listen error:", error, ", local:", local.text());
    return result;
}

Descriptor socket_tcp_conn(const net_addr& local, const net_addr& peer) {
    Descriptor result = socket_open(SOCK_STREAM, local);
    if (!result)
        return {};
    setOption(result.get(), IPPROTO_TCP, TCP_NODELAY, 1);
    setOption(result.get(), SOL_SOCKET, SO_LINGER, linger{.l_onoff = 1, .l_linger = 0});
    if (!startConnect(result, peer, "socket_tcp_conn"))
        return {};
    return result;
}

Descriptor socket_accept(int listenFd, int& error) {
    Descriptor result(uninterrupted([&] { return accept4(listenFd, nullptr, nullptr, SocketFlags); }));
    error = result ? 0 : errno;
    if (result)
        setOption(result.get(), IPPROTO_TCP, TCP_NODELAY, 1);
    else if (!wouldBlock(error))
        logNetwork(LogError, "socket_accept accept error:", error);
    return result;
}

void socket_set_buffers(int fd, int sendBuf, int recvBuf) {
    if (sendBuf != 0)
        setOption(fd, SOL_SOCKET, SO_SNDBUF, sendBuf);
    if (recvBuf != 0)
        setOption(fd, SOL_SOCKET, SO_RCVBUF, recvBuf);
}

net_addr socket_bound_addr(int fd) {
    return askAddress(fd, getsockname, "socket_local_addr getsockname error:");
}

net_addr socket_local_addr(int fd) {
    const net_addr bound = socket_bound_addr(fd);
    if (bound.family() == AF_UNSPEC || !bound.isWildcard())
        return bound;
    net_addr outward = outwardAddress(bound.family());
    outward.setPort(bound.port());
    return outward.family() == bound.family() ? outward : bound;
}

net_addr socket_peer_addr(int fd) {
    return askAddress(fd, getpeername, "socket_peer_addr getpeername error:");
}

// A machine that is short of sockets may still have the route.
bool socket_has_route(const net_addr& peer) {
    const Descriptor probe(socket(peer.family(), SOCK_DGRAM | SocketFlags, 0));
    return probe ? connect(probe.get(), peer.data(), peer.size()) == 0 : errno != EAFNOSUPPORT;
}

int socket_unconfirmed(int fd) {
    int bytes = 0;
    return ioctl(fd, SIOCOUTQ, &bytes) == 0 ? bytes : 0;
}

int socket_round_trip(int fd) {
    tcp_info info{};
    socklen_t size = sizeof info;
    return getsockopt(fd, IPPROTO_TCP, TCP_INFO, &info, &size) == 0 ? int(info.tcpi_min_rtt / 1000) : 0;
}

} // namespace Common
