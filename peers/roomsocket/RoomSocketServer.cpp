#include "peers/roomsocket/RoomSocketServer.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>

namespace peers {
namespace {

/// A client that lets this much pile up is not reading any more.
constexpr size_t MostUnsent = 8 << 20;

void enable(int socket, int level, int option) {
    const int on = 1;
    setsockopt(socket, level, option, &on, sizeof on);
}

} // namespace

RoomSocketServer::RoomSocketServer(uint16_t port)
    : _listener(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    auto* const general = reinterpret_cast<sockaddr*>(&address);
    socklen_t size = sizeof address;
    enable(_listener, SOL_SOCKET, SO_REUSEADDR);
    if (bind(_listener, general, size) != 0 || listen(_listener, SOMAXCONN) != 0 ||
        getsockname(_listener, general, &size) != 0) {
        ::close(_listener);
        throw std::runtime_error("the room socket can't listen on port " + std::to_string(port));
    }
    _port = ntohs(address.sin_port);
    _alarm = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    _thread = std::jthread([this](const std::stop_token& stop) { serve(stop); });
}

RoomSocketServer::~RoomSocketServer() {
    _thread.request_stop();
    wake();
    _thread.join();
    for (const auto& [connection, link] : _links)
        ::close(link.socket);
    ::close(_listener);
    ::close(_alarm);
}

void RoomSocketServer::wake() const {
    eventfd_write(_alarm, 1);
}

// With the few connections of a loopback service it is simplest to try them all at every wake.
void RoomSocketServer::serve(const std::stop_token& stop) {
    std::unique_lock lock(_mutex);
    while (!stop.stop_requested()) {
        std::vector<pollfd> watched{{_listener, POLLIN, 0}, {_alarm, POLLIN, 0}};
        for (const auto& [connection, link] : _links)
            watched.push_back({link.socket, static_cast<short>(link.unsent.empty() ? POLLIN : POLLIN | POLLOUT), 0});
        lock.unlock();
        poll(watched.data(), watched.size(), -1);
        lock.lock();

        eventfd_t wakes = 0;
        eventfd_read(_alarm, &wakes);
        accept();
        for (auto next = _links.begin(); next != _links.end();) {
            auto& [connection, link] = *next++;
            if (!read(connection, link) || !write(link))
                close(connection);
        }
    }
}

void RoomSocketServer::accept() {
    const int socket = accept4(_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (socket < 0)
        return;
    if (_faults.refusesConnections) {
        ::close(socket);
        return;
    }
    enable(socket, IPPROTO_TCP, TCP_NODELAY);
    _links[++_lastConnection].socket = socket;
}

bool RoomSocketServer::read(RoomRelay::Connection connection, Link& link) {
    std::array<char, 16384> bytes;
    const ssize_t count = recv(link.socket, bytes.data(), bytes.size(), 0);
    if (count <= 0)
        return count < 0 && errno == EAGAIN;
    for (const std::string& object : link.framer.feed({bytes.data(), static_cast<size_t>(count)}))
        queue(_relay.receive(connection, rtc::Json::parse(object).value_or(rtc::Json())));
    return !link.framer.hasOverflowed();
}

bool RoomSocketServer::write(Link& link) {
    if (link.unsent.empty())
        return true;
    const ssize_t count = send(link.socket, link.unsent.data(), link.unsent.size(), MSG_NOSIGNAL);
    if (count < 0 && errno != EAGAIN)
        return false;
    link.unsent.erase(0, static_cast<size_t>(std::max<ssize_t>(count, 0)));
    return link.unsent.size() < MostUnsent;
}

void RoomSocketServer::close(RoomRelay::Connection connection) {
    ::close(_links.extract(connection).mapped().socket);
    queue(_relay.close(connection));
}

void RoomSocketServer::queue(const std::vector<RoomRelay::Delivery>& deliveries) {
    for (const auto& [to, object, isEcho] : deliveries) {
        if (isEcho && _faults.dropsEchoes)
            continue;
        Link& link = _links.at(to);
        (isEcho && _faults.holdsEchoes ? link.heldEchoes : link.unsent) += object.print() + "\r\n";
    }
}

std::vector<std::string> RoomSocketServer::names() const {
    const std::lock_guard lock(_mutex);
    std::vector<std::string> names;
    for (const auto& [connection, link] : _links)
        names.push_back(_relay.nameOf(connection));
    std::erase(names, "");
    return names;
}

int RoomSocketServer::droppedCount() const {
    const std::lock_guard lock(_mutex);
    return _relay.droppedCount();
}

bool RoomSocketServer::isBusy() const {
    const auto hasComing = [](int socket) {
        pollfd watched{socket, POLLIN, 0};
        return poll(&watched, 1, 0) > 0;
    };
    const auto isArriving = [](int socket) {
        int unconfirmed = 0;
        return ioctl(socket, SIOCOUTQ, &unconfirmed) == 0 && unconfirmed > 0;
    };
    const std::lock_guard lock(_mutex);
    return hasComing(_listener) || std::ranges::any_of(_links, [&](const auto& entry) {
               const Link& link = entry.second;
               return !link.unsent.empty() || hasComing(link.socket) || isArriving(link.socket);
           });
}

void RoomSocketServer::misbehave(Faults faults) {
    const std::lock_guard lock(_mutex);
    _faults = faults;
    if (faults.holdsEchoes)
        return;
    for (auto& [connection, link] : _links)
        link.unsent += std::exchange(link.heldEchoes, {});
    wake();
}

void RoomSocketServer::disconnect(const std::string& name) {
    const std::lock_guard lock(_mutex);
    for (const auto& [connection, link] : _links) {
        if (_relay.nameOf(connection) == name) {
            queue(_relay.close(connection));
            shutdown(link.socket, SHUT_RDWR);
        }
    }
}

void RoomSocketServer::inject(const std::string& name, std::string_view bytes) {
    const std::lock_guard lock(_mutex);
    for (auto& [connection, link] : _links) {
        if (_relay.nameOf(connection) == name)
            link.unsent += bytes;
    }
    wake();
}

} // namespace peers
