#include "rtc/media/rtp/UdpSockets.h"

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/SecureRandom.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <algorithm>
#include <arpa/inet.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

namespace qivmme::rtp {
namespace {

constexpr size_t MaxDatagram = 2048;
constexpr size_t MaxDelayed = 10'000;
/// Room for a large key frame, which arrives in one burst.
constexpr int ReceiveBufferBytes = 1 << 20;

std::optional<sockaddr_in> socketAddress(const std::string& ip, uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    if (!ip.empty() && inet_pton(AF_INET, ip.c_str(), &address.sin_addr) != 1)
        return {};
    return address;
}

int boundSocket(const std::string& ip, uint16_t port) {
    const auto address = socketAddress(ip, port);
    const int socket = address ? ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0) : -1;
    if (socket < 0)
        return -1;
    setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &ReceiveBufferBytes, sizeof ReceiveBufferBytes);
    if (bind(socket, reinterpret_cast<const sockaddr*>(&*address), sizeof *address) == 0)
        return socket;
    close(socket);
    return -1;
}

} // namespace

UdpSockets::UdpSockets(Listener listener)
    : _listener(std::move(listener)), _wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

std::unique_ptr<UdpSockets> UdpSockets::open(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort,
                                             Listener listener) {
    std::unique_ptr<UdpSockets> self(new UdpSockets(std::move(listener)));
    self->_sockets[Rtp] = boundSocket(ip, rtpPort);
    self->_sockets[Rtcp] = rtpPort != 0 && rtcpPort == rtpPort ? self->_sockets[Rtp] : boundSocket(ip, rtcpPort);
    if (self->_sockets[Rtp] < 0 || self->_sockets[Rtcp] < 0 || self->_wakeUp < 0)
        return nullptr;
    self->_thread = std::thread(&UdpSockets::run, self.get());
    return self;
}

UdpSockets::~UdpSockets() {
    if (_thread.joinable()) {
        _closing = true;
        eventfd_write(_wakeUp, 1);
        _thread.join();
    }
    for (const int descriptor : {_wakeUp, _sockets[Rtp], _sockets[Rtcp] == _sockets[Rtp] ? -1 : _sockets[Rtcp]})
        if (descriptor >= 0)
            close(descriptor);
}

bool UdpSockets::isAddress(const std::string& ip) {
    return !ip.empty() && socketAddress(ip, 0);
}

uint16_t UdpSockets::port(Which socket) const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    getsockname(_sockets[socket], reinterpret_cast<sockaddr*>(&address), &length);
    return ntohs(address.sin_port);
}

bool UdpSockets::setDscp(int dscp) {
    const int typeOfService = dscp << 2;
    return std::ranges::all_of(_sockets, [&](int socket) {
        return setsockopt(socket, IPPROTO_IP, IP_TOS, &typeOfService, sizeof typeOfService) == 0;
    });
}

void UdpSockets::setLimits(const LinkLimits& limits) {
    const std::lock_guard lock(_mutex);
    _link.emplace(limits, rtc::secureRandom<uint32_t>());
}

bool UdpSockets::send(Which socket, rtc::ByteSpan datagram, const PacketSource& to) {
    const std::lock_guard lock(_mutex);
    if (!_link)
        return sendNow(socket, datagram, to);
    const auto arrivalMs = _link->arrivalMs(datagram.size(), rtc::monotonicMs());
    if (arrivalMs && _delayed.size() < MaxDelayed) {
        _delayed.emplace(*arrivalMs, Delayed{socket, {datagram.begin(), datagram.end()}, to});
        eventfd_write(_wakeUp, 1);
    }
    return true;
}

bool UdpSockets::sendNow(Which socket, rtc::ByteSpan datagram, const PacketSource& to) {
    const auto address = socketAddress(to.ip, to.port);
    return address && sendto(_sockets[socket], datagram.data(), datagram.size(), 0,
                             reinterpret_cast<const sockaddr*>(&*address), sizeof *address) >= 0;
}

int UdpSockets::sendDue() {
    const std::lock_guard lock(_mutex);
    const int64_t nowMs = rtc::monotonicMs();
    while (!_delayed.empty() && _delayed.begin()->first <= nowMs) {
        const Delayed& due = _delayed.begin()->second;
        sendNow(due.socket, due.datagram, due.to);
        _delayed.erase(_delayed.begin());
    }
    return _delayed.empty() ? -1 : static_cast<int>(std::min<int64_t>(_delayed.begin()->first - nowMs, 1000));
}

void UdpSockets::run() {
    pthread_setname_np(pthread_self(), "rtp sockets");
    while (!_closing) {
        std::array<pollfd, 3> watched{{{_sockets[Rtp], POLLIN, 0}, {_sockets[Rtcp], POLLIN, 0}, {_wakeUp, POLLIN, 0}}};
        poll(watched.data(), watched.size(), sendDue());
        for (const pollfd& ready : watched) {
            if (eventfd_t count; ready.revents && ready.fd == _wakeUp)
                eventfd_read(_wakeUp, &count);
            else if (ready.revents)
                receive(ready.fd);
        }
    }
}

void UdpSockets::receive(int socket) {
    std::array<uint8_t, MaxDatagram> buffer;
    sockaddr_in from{};
    socklen_t fromLength = sizeof from;
    const ssize_t length =
        recvfrom(socket, buffer.data(), buffer.size(), MSG_TRUNC, reinterpret_cast<sockaddr*>(&from), &fromLength);
    if (length <= 0 || static_cast<size_t>(length) > buffer.size())
        return;
    std::array<char, INET_ADDRSTRLEN> ip{};
    inet_ntop(AF_INET, &from.sin_addr, ip.data(), ip.size());
    rtc::guarded("rtp sockets", [&] {
        _listener(std::span(buffer).first(static_cast<size_t>(length)), {ip.data(), ntohs(from.sin_port)});
    });
}

} // namespace qivmme::rtp
