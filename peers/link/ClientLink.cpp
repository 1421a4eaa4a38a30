#include "peers/link/ClientLink.h"

#include <linux/filter.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>

using Common::Descriptor, Common::net_addr, Common::String;
using namespace std::chrono_literals;

namespace peers {
namespace {

constexpr size_t LongestDatagram = 2048;
/// So soon the thread notices new work, or that it is to end.
constexpr auto LongestWait = 10ms;

Way::Time now() {
    return std::chrono::steady_clock::now();
}

String randomLoopbackHost() {
    std::random_device random;
    const auto part = [&] { return "." + String(int(1 + random() % 254)); };
    return "127" + part() + part() + part();
}

std::shared_ptr<Descriptor> newSocket(int type) {
    return std::make_shared<Descriptor>(socket(AF_INET, type | SOCK_CLOEXEC, 0));
}

std::shared_ptr<Descriptor> listeningAt(const net_addr& address, int type) {
    const auto socket = newSocket(type);
    if (bind(socket->get(), address.data(), address.size()) != 0 ||
        (type == SOCK_STREAM && listen(socket->get(), SOMAXCONN) != 0))
        throw std::runtime_error("a link can't listen at " + address.text().str());
    return socket;
}

net_addr randomLoopbackAddress() {
    return Common::net_addr_make(randomLoopbackHost().view(), 0).value();
}

/// The kernel drops all that arrives for a deaf socket, before TCP can answer it.
void setDeaf(const Descriptor& socket, bool isDeaf) {
    sock_filter dropAll = BPF_STMT(BPF_RET | BPF_K, 0);
    const sock_fprog filter{1, &dropAll};
    setsockopt(socket.get(), SOL_SOCKET, isDeaf ? SO_ATTACH_FILTER : SO_DETACH_FILTER, &filter, sizeof filter);
}

/// Empty at the end of a stream, and after an error.
std::string receive(const Descriptor& socket, size_t limit, net_addr* sender = nullptr) {
    std::string bytes(limit, '\0');
    socklen_t size = net_addr::Capacity;
    const ssize_t count = recvfrom(socket.get(), bytes.data(), limit, MSG_DONTWAIT, sender ? sender->data() : nullptr,
                                   sender ? &size : nullptr);
    bytes.resize(size_t(std::max<ssize_t>(count, 0)));
    return bytes;
}

} // namespace

ClientLink::ClientLink(const std::vector<Common::Endpoint>& servers) : _address(randomLoopbackAddress()) {
    for (const Common::Endpoint& server : servers) {
        const String& host = _standIns.try_emplace(server.host, randomLoopbackHost()).first->second;
        const net_addr front = Common::net_addr_make(host.view(), server.port).value();
        const net_addr back = Common::net_addr_make(server.host.view(), server.port).value();
        if (server.protocol.view().ends_with("udp"))
            relayDatagrams(listeningAt(front, SOCK_DGRAM), back);
        acceptConnections(listeningAt(front, SOCK_STREAM), back);
    }
    _thread = std::jthread(std::bind_front(&ClientLink::run, this));
}

std::string ClientLink::hostMaps() const {
    std::string text;
    for (const auto& [host, standIn] : _standIns)
        text += host.str() + ":" + standIn.str() + ";";
    return text;
}

void ClientLink::setFaults(const LinkFaults& up, const LinkFaults& down) {
    perform([&] {
        _up.setFaults(up);
        _down.setFaults(down);
    });
}

void ClientLink::setCut(bool isCut) {
    perform([&] {
        _isCut = isCut;
        for (const Watch& watch : _watches)
            setDeaf(*watch.socket, isCut);
    });
}

void ClientLink::changeAddress() {
    perform([&] {
        _address = randomLoopbackAddress();
        breakOff(Kind::Answers);
        breakOff(Kind::Stream);
    });
}

void ClientLink::renewPorts(bool breaksConnections) {
    perform([&] {
        for (auto& [front, ports] : _ports)
            std::erase_if(ports, [&](const auto& port) { return !isDead(port.second.socket); });
        breakOff(Kind::Answers);
        if (breaksConnections)
            breakOff(Kind::Stream);
    });
}

void ClientLink::breakOff(Kind kind) {
    _watches.remove_if([&](const Watch& watch) {
        if (watch.kind != kind)
            return false;
        setDeaf(*watch.socket, true);
        _dead.push_back(watch.socket);
        return true;
    });
}

/// One that is refused reads as ended.
ClientLink::Socket ClientLink::connectedTo(const net_addr& server, int type) const {
    const Socket socket = newSocket(type);
    if (bind(socket->get(), _address.data(), _address.size()) == 0)
        connect(socket->get(), server.data(), server.size());
    return socket;
}

/// As behind a router, each of the client's sockets gets one of its own towards the server.
void ClientLink::relayDatagrams(const Socket& front, const net_addr& server) {
    const auto read = [=, this] {
        net_addr client;
        const std::string datagram = receive(*front, LongestDatagram, &client);
        const auto arrival = datagram.empty() ? std::nullopt : _up.carryDatagram(datagram.size(), now());
        if (!arrival)
            return true;
        auto& [back, datagrams] = _ports[front][client];
        if (_up.blocksAfter(datagrams++))
            return true;
        if (!back) {
            back = connectedTo(server, SOCK_DGRAM);
            relayAnswers(back, front, client);
        }
        if (!isDead(back))
            _underWay.emplace(*arrival,
                              [back = back, datagram] { send(back->get(), datagram.data(), datagram.size(), 0); });
        return true;
    };
    _watches.push_back({front, read, Kind::Datagrams});
}

void ClientLink::relayAnswers(const Socket& back, const Socket& front, const net_addr& client) {
    const auto read = [=, this] {
        const std::string datagram = receive(*back, LongestDatagram);
        if (_down.blocksAfter(_ports[front][client].datagrams))
            return true;
        if (const auto arrival = datagram.empty() ? std::nullopt : _down.carryDatagram(datagram.size(), now()))
            _underWay.emplace(*arrival, [=] {
                sendto(front->get(), datagram.data(), datagram.size(), 0, client.data(), client.size());
            });
        return true;
    };
    _watches.push_back({back, read, Kind::Answers});
}

void ClientLink::acceptConnections(const Socket& listener, const net_addr& server) {
    const auto read = [=, this] {
        const Socket front = std::make_shared<Descriptor>(accept4(listener->get(), nullptr, nullptr, SOCK_CLOEXEC));
        const Socket back = connectedTo(server, SOCK_STREAM);
        relayStream(front, back, _up);
        relayStream(back, front, _down);
        return true;
    };
    _watches.push_back({listener, read, Kind::Listener});
}

void ClientLink::relayStream(const Socket& from, const Socket& to, Way& way) {
    const int on = 1;
    setsockopt(to->get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const auto read = [=, this, &way, lastArrival = Way::Time()]() mutable {
        const std::string segment = receive(*from, way.longestSegment());
        lastArrival = std::max(lastArrival, way.carrySegment(segment.size(), now()));
        _underWay.emplace(lastArrival, [to, segment] {
            if (segment.empty())
                shutdown(to->get(), SHUT_WR);
            else
                send(to->get(), segment.data(), segment.size(), MSG_NOSIGNAL);
        });
        return !segment.empty();
    };
    _watches.push_back({from, read, Kind::Stream});
}

void ClientLink::perform(const std::function<void()>& work) {
    std::unique_lock lock(_mutex);
    const std::future<void> done = _work.emplace_back(work).get_future();
    lock.unlock();
    done.wait();
}

void ClientLink::run(const std::stop_token& stop) {
    while (!stop.stop_requested()) {
        std::unique_lock lock(_mutex);
        auto work = std::exchange(_work, {});
        lock.unlock();
        for (auto& task : work)
            task();
        readWhatArrives();
        sendWhatIsDue();
    }
}

void ClientLink::sendWhatIsDue() {
    while (!_underWay.empty() && _underWay.begin()->first <= now())
        _underWay.extract(_underWay.begin()).mapped()();
}

void ClientLink::readWhatArrives() {
    // In an outage the bytes of a stream wait in its socket, even if only the acknowledgements of the other direction
    // are lost. Poll skips a negative descriptor.
    const bool isOut = _up.isOut() || _down.isOut();
    std::vector<pollfd> sockets;
    for (const Watch& watch : _watches) {
        const bool isTcp = watch.kind == Kind::Listener || watch.kind == Kind::Stream;
        sockets.push_back({_isCut || (isTcp && isOut) ? -1 : watch.socket->get(), POLLIN, 0});
    }
    const std::chrono::nanoseconds wait = _underWay.empty() ? LongestWait : _underWay.begin()->first - now();
    const timespec timeout{0, std::clamp<std::chrono::nanoseconds>(wait, 0ms, LongestWait).count()};
    ppoll(sockets.data(), sockets.size(), &timeout, nullptr);

    auto watch = _watches.begin();
    for (const pollfd& socket : sockets)
        watch = socket.revents == 0 || watch->read() ? std::next(watch) : _watches.erase(watch);
}

} // namespace peers
