#include "rtc/src/Common/transport/ConnectionManagerI.h"

#include "Common/Endpoint.h"
#include "Common/Log.h"
#include "Common/Random.h"
#include "Common/Thread.h"
#include "Common/Time.h"
#include "rtc/src/Common/transport/TcpConnectionI.h"
#include "rtc/src/Common/transport/UdpConnectionI.h"

#include <algorithm>

namespace Common {
namespace {

constexpr int DefaultTimeoutSeconds = 180;
constexpr unsigned LeastZipThreshold = 128;
/// A released connection stays open for the replies that are still to come, until it has been silent this long.
constexpr unsigned LingerMs = 6000;
constexpr unsigned HourMs = 3600000;
/// However long a list is, this many sweeps go through it.
constexpr size_t SweepsPerRound = 1000;

} // namespace

ConnectionManagerI::ConnectionManagerI(const Handle<AppContext>& context, const Handle<EventManagerI>& eventManager,
                                       const Handle<NetDriver>& driver)
    : context(context), events(eventManager), driver(driver), _timeout(DefaultTimeoutSeconds * 1000),
      _resetTicks(getCurTicks()) {}

ConnectionManagerI::~ConnectionManagerI() = default;

void ConnectionManagerI::activate(const Handle<AgentFactory>& agents) {
    _agents = agents;
    _active = true;
}

void ConnectionManagerI::deactivate() {
    _active = false;
    closeEach();
}

void ConnectionManagerI::close() {
    deactivate();
    _agents.reset();
}

void ConnectionManagerI::closeAll() {
    _resetTicks = getCurTicks();
    closeEach();
}

/// All leave the lists first: a call that the first close fails must not be given one of the others.
void ConnectionManagerI::closeEach() {
    List all;
    {
        std::lock_guard lock(_mutex);
        for (List* list : {&_tcp, &_udp, &_releasing})
            all.splice(all.end(), *list);
        _places.clear();
        _outgoing.clear();
    }
    for (const Entry& entry : all)
        entry.connection->close();
}

std::set<std::pair<String, String>> ConnectionManagerI::peers() {
    const std::lock_guard lock(_mutex);
    std::set<std::pair<String, String>> peers;
    for (const auto& [key, connection] : _outgoing)
        peers.insert(connection->peer());
    return peers;
}

Handle<ConnectionI> ConnectionManagerI::createConnection(const String& protocol, int zipThreshold) {
    if (!_active) {
        log(LogError, "Common", "ConnectionManagerI::createConnection invalid state");
        return {};
    }
    Handle<ConnectionI> connection = make(protocol, int(std::max(unsigned(zipThreshold), LeastZipThreshold)));
    if (!connection)
        log(LogError, "Common", "ConnectionManagerI::createConnection failed:" + protocol);
    return connection;
}

Handle<ConnectionI> ConnectionManagerI::make(const String& protocol, int zipThreshold) {
    if (protocol == "tcp" || protocol == "stcp")
        return makeHandle<TcpConnectionI>(this, protocol == "stcp", zipThreshold);
    if (protocol == "udp" || protocol == "sudp")
        return makeHandle<UdpConnectionI>(this, protocol == "sudp", zipThreshold);
    return {};
}

Handle<ConnectionI> ConnectionManagerI::getConnection(const String& endpointText, bool shared) {
    if (!_active) {
        log(LogError, "Common", "ConnectionManagerI::getConnection invalid state");
        return {};
    }
    if (!shared)
        return open(endpointText, endpointText + ":" + createRandId());

    std::unique_lock lock(_mutex);
    while (_opening.contains(endpointText)) {
        lock.unlock();
        Thread::reportBlocked(false);
        lock.lock();
        _opened.wait(lock, [&] { return !_opening.contains(endpointText); });
    }
    if (const auto known = _outgoing.find(endpointText); known != _outgoing.end() && !known->second->isReleased())
        return known->second;
    _opening.insert(endpointText);
    lock.unlock();
    // Whatever becomes of it, the others that ask for it must not wait for ever.
    const struct Opening {
        ~Opening() {
            const std::lock_guard lock(manager._mutex);
            manager._opening.erase(key);
            manager._opened.notify_all();
        }
        ConnectionManagerI& manager;
        const String& key;
    } opening{*this, endpointText};
    return open(endpointText, endpointText);
}

Handle<ConnectionI> ConnectionManagerI::open(const String& endpointText, const String& key) {
    Endpoint endpoint;
    if (!decodeEndpoint(endpointText, endpoint)) {
        log(LogWarning, "Common", "ConnectionManagerI::getConnection invalid endpoint:" + endpointText);
        return {};
    }
    Handle<ConnectionI> connection = make(endpoint.protocol, endpoint.zipThreshold);
    if (!connection)
        return {};
    if (!connection->connect(endpoint.host, endpoint.port, key)) {
        log(LogInfo, "Common",
            "ConnectionManagerI::getConnection connect error:" + endpoint.host + ":" + String(endpoint.port));
        return {};
    }
    if (connection->type == ConnectionI::Udp && endpoint.hasFlag(Endpoint::PairTcp))
        connection->openPartner(endpoint.host, endpoint.port);
    return connection;
}

bool ConnectionManagerI::addConnection(const Handle<ConnectionI>& connection, const String& key) {
    std::unique_lock lock(_mutex);
    if (!_active) {
        lock.unlock();
        connection->close();
        return false;
    }
    if (_places.contains(connection.get()))
        return true;
    Entry entry{connection, key};
    if (!key.empty()) {
        // The holder of the key may be released and not yet retired; its successor is the one to be found.
        if (const auto holder = _outgoing.find(key); holder != _outgoing.end() && holder->second->isReleased())
            moveToRelease(_places.at(holder->second.get()));
        while (!_outgoing.try_emplace(entry.key, connection).second)
            entry.key = createRandId();
    }
    List& list = connection->type == ConnectionI::Tcp ? _tcp : _udp;
    _places.emplace(connection.get(), Place{&list, list.insert(list.end(), std::move(entry))});
    lock.unlock();
    // It may have ended before it got here.
    if (connection->isReleased())
        retire(*connection);
    return true;
}

/// The caller holds the connection, so none is destroyed under the lock.
void ConnectionManagerI::retire(ConnectionI& connection) {
    std::lock_guard lock(_mutex);
    const auto place = _places.find(&connection);
    if (place == _places.end())
        return;
    moveToRelease(place->second);
    if (connection.isClosed()) {
        _releasing.erase(place->second.entry);
        _places.erase(place);
    }
}

void ConnectionManagerI::moveToRelease(Place& place) {
    if (place.list == &_releasing)
        return;
    _outgoing.erase(place.entry->key);
    _releasing.splice(_releasing.end(), *std::exchange(place.list, &_releasing), place.entry);
}

void ConnectionManagerI::schd() {
    for (List* list : {&_tcp, &_udp}) {
        for (const Entry& entry : nextToVisit(*list)) {
            if (!entry.connection->closeIfIdle())
                entry.connection->requestCheck();
        }
    }
    for (const Entry& entry : nextToVisit(_releasing)) {
        if (entry.connection->silentMs() < LingerMs)
            entry.connection->requestCheck();
        else
            entry.connection->close();
    }
}

std::vector<ConnectionManagerI::Entry> ConnectionManagerI::nextToVisit(List& list) {
    std::lock_guard lock(_mutex);
    std::vector<Entry> entries;
    while (!list.empty() && entries.size() < std::max<size_t>(list.size() / SweepsPerRound, 1)) {
        entries.push_back(list.front());
        list.splice(list.end(), list, list.begin());
    }
    return entries;
}

void ConnectionManagerI::updateStatistics() {
    constexpr const char* TimeoutKey = "ConnectionManager.ConnectionTimeout";
    _timeout = unsigned(context->config.number(TimeoutKey, DefaultTimeoutSeconds, 6, 86400)) * 1000;

    // The ticks wrap, and an old reset would look recent again.
    unsigned reset = _resetTicks;
    if (const unsigned now = getCurTicks(); now - reset >= HourMs)
        _resetTicks.compare_exchange_strong(reset, now - HourMs);

    std::unique_lock lock(_mutex);
    const std::pair<const char*, size_t> figures[] = {
        {TimeoutKey, _timeout},
        {"ConnectionManager.InConnections", _tcp.size() + _udp.size() - _outgoing.size()},
        {"ConnectionManager.OutConnections", _outgoing.size()},
        {"ConnectionManager.TcpConnections", _tcp.size()},
        {"ConnectionManager.UdpConnections", _udp.size()},
        {"ConnectionManager.ReleaseConnections", _releasing.size()},
    };
    lock.unlock();
    for (const auto& [key, value] : figures)
        context->statistics.set(key, static_cast<long long>(value));
}

} // namespace Common
