#include "rtc/external/src/Client/media/P2pPath.h"

#include "Common/Time.h"
#include "Common/Util.h"
#include "rtc/external/src/Client/media/SessionLog.h"

#include <thread>

using Common::getCurTicks, Common::Handle, Common::String;
using Endpoint::P2pHost;
using Stun::StunConn;

namespace Client {
namespace {

/// Under this identity the endpoint calls a session.
constexpr char ServerIdentity[] = "Client";

constexpr int MaxTries = 3;
constexpr unsigned AttemptMs = 6000;
/// For this long after a change of state, what has been reached is not given up.
constexpr unsigned SettleMs = 15000;
/// The other party reports every 1 to 3 seconds.
constexpr int64_t DoubtMs = 4000;
constexpr int RanksPerAttempt = 16;
/// More than both parties' attempts of one series make.
constexpr std::size_t MaxCandidates = 32;
/// Lets a NAT hand out its ports in the order of the checks.
constexpr std::chrono::milliseconds CheckSpacing(5);

String describe(const P2pHost& party, const char* separator) {
    return party.firstHost + separator + String(party.firstPort) + "/" + String(party.secondPort);
}

} // namespace

// What the session asks for

void P2pPath::setEndpoint(const Handle<Common::ObjectAgent>& agent, const Handle<Common::Connection>& connection) {
    const std::lock_guard lock(_mutex);
    if (_endpointConnection)
        _endpointConnection->removeServer(ServerIdentity);
    _endpointAgent = agent;
    _endpointConnection = connection;
    if (connection)
        connection->addServer(ServerIdentity, this);
}

void P2pPath::schedule() {
    const std::lock_guard lock(_mutex);
    if (!_endpointConnection)
        return;
    if (_sinceReconnect && _sinceReconnect->elapsed() >= DoubtMs) {
        const int64_t doubtedMs = std::exchange(_sinceReconnect, {})->elapsed();
        if (_arrivals->silentMs().value_or(doubtedMs) >= doubtedMs)
            reset();
    }
    if (_state == State::Connected || _tries > MaxTries)
        return;
    const unsigned elapsed = getCurTicks() - _stateTicks;
    if (_tries == MaxTries) {
        ++_tries;
        if (elapsed >= SettleMs)
            stop();
        return;
    }
    if (_state == State::Idle || elapsed >= AttemptMs) {
        ++_tries;
        enter(State::Probing);
        startProbe();
    }
    if (_probe)
        _probe->tick();
    for (const auto& [candidate, rank] : _candidates)
        candidate->tick();
}

void P2pPath::restart() {
    const std::lock_guard lock(_mutex);
    reset();
}

void P2pPath::onReconnected() {
    const std::lock_guard lock(_mutex);
    if (_state == State::Connected)
        _sinceReconnect.emplace();
    else if (_tries > MaxTries)
        reset();
}

void P2pPath::close() {
    setEndpoint({}, {});
    const std::lock_guard lock(_mutex);
    _closed = true;
    reset();
}

String P2pPath::getLog() {
    const std::lock_guard lock(_mutex);
    return _log;
}

// What the network brings

void P2pPath::p2pSync_begin(const Handle<Common::ServerCall>& call, const P2pHost& caller) {
    const std::lock_guard lock(_mutex);
    const bool isSettling =
        _state == State::Connected && getCurTicks() - _stateTicks < SettleMs && caller.firstHost == _remote.firstHost;
    if (_closed || isSettling)
        return p2pSync_end(call, false, _local);
    if (_state == State::Checking && caller == _remote)
        return p2pSync_end(call, true, _local);
    if (_state == State::Connected)
        reset();

    _remote = caller;
    if (_state == State::Offered) {
        p2pSync_end(call, true, _local);
        return connectCandidates();
    }
    _pendingSync = call;
    const bool isProbing = _state == State::Probing || _state == State::Answering;
    enter(State::Answering);
    if (!isProbing)
        startProbe();
}

// The pauses between checks are made with the lock held, so the poll thread must neither make them nor take it.
void P2pPath::onMappedAddress(const Handle<StunConn>& conn, const String& host, int port) {
    _answers->add([self = Handle(this), conn, host, port] { self->onBindingAnswered(conn, host, port); });
}

void P2pPath::onBindingAnswered(const Handle<StunConn>& conn, const String& host, int port) {
    std::unique_lock lock(_mutex);
    if (conn != _probe)
        return adopt(conn);
    _local.firstHost = host;
    _local.firstPort = port;
    if (_state == State::Answering) {
        answerPending(true);
        connectCandidates();
    } else if (_state == State::Probing) {
        enter(State::Offered);
        const Endpoint::P2pEndpointAgent endpoint(_endpointAgent);
        const P2pHost local = _local;
        lock.unlock();
        endpoint.p2pSync_begin(Common::makeAsync([self = Handle(this)](int result, const auto& reply) {
                                   if (P2pHost remote; Endpoint::P2pEndpointAgent::p2pSync_end(result, reply, remote))
                                       self->onOfferAnswered(remote);
                               }),
                               local);
    }
}

void P2pPath::onOfferAnswered(const P2pHost& remote) {
    const std::lock_guard lock(_mutex);
    if (_state != State::Offered)
        return;
    _remote = remote;
    connectCandidates();
}

// The steps

void P2pPath::enter(State state) {
    _state = state;
    _stateTicks = getCurTicks();
}

void P2pPath::startProbe() {
    const Handle<Common::NetSender> toEndpoint = _endpointConnection ? _endpointConnection->getSender() : nullptr;
    String host;
    if (int port = 0; !toEndpoint || !toEndpoint->getRemote(host, port))
        return;
    closeProbe();
    _probe = Common::makeHandle<StunConn>(this, _arrivals);
    if (const auto sender = _netDriver->connect(toEndpoint->getProtocol(), "", 0, host, Stun::ServerPort, _probe)) {
        _probe->setSender(sender);
        sender->getLocal(_local.secondHost, _local.secondPort);
        _probe->startBinding();
    }
}

void P2pPath::closeProbe() {
    if (const Handle<StunConn> probe = std::move(_probe))
        probe->close();
}

void P2pPath::answerPending(bool accepted) {
    if (const Handle<Common::ServerCall> call = std::move(_pendingSync))
        p2pSync_end(call, accepted, _local);
}

void P2pPath::connectCandidates() {
    enter(State::Checking);
    // Each offer costs a socket, and the other party may make any number of them.
    if (_candidates.size() >= MaxCandidates) {
        closeCandidates();
        _log.clear();
    }
    _log += "try p2p: \r\n  local:  " + describe(_local, ":") + "\r\n  remote: " + describe(_remote, ":") + "\r\n";
    logSession("p2p connect begin: " + describe(_local, ",") + " -> " + describe(_remote, ","));

    const bool isFirstRound = _candidates.empty();
    const bool isBehindNat = _remote.firstHost != _remote.secondHost;
    const Handle<StunConn> listener = addCandidate(Target::Anywhere);
    const auto checkPublicPort = [&](Target target, int step) {
        // Unsigned, because the other party may have named any number.
        const int port = int(unsigned(_remote.firstPort) + unsigned(step));
        const Handle<StunConn> check = startCheck(target, _remote.firstHost, port);
        if (!check)
            return;
        listener->addPeer(port, check);
        if (isBehindNat)
            std::this_thread::sleep_for(CheckSpacing);
    };
    checkPublicPort(Target::Mapped, 0);
    if (isBehindNat) {
        checkPublicPort(Target::MappedPlusTwo, 2);
        checkPublicPort(Target::MappedPlusOne, 1);
        if (isFirstRound)
            startCheck(Target::Local, _remote.secondHost, _remote.secondPort);
    }

    // Last, or an early check of the other party would give the listener an address that a check of ours needs.
    listener->setPeerHosts({_remote.firstHost, _remote.secondHost});
    listener->setListenSender(_netDriver->listen("udp", "", _local.secondPort, listener));
    closeProbe();
}

void P2pPath::closeCandidates() {
    for (const auto& [candidate, rank] : std::exchange(_candidates, {}))
        candidate->close();
}

Handle<StunConn> P2pPath::addCandidate(Target target) {
    const auto conn = Common::makeHandle<StunConn>(this, _arrivals);
    _candidates.emplace(conn, _tries * RanksPerAttempt + int(target));
    return conn;
}

/// All checks leave from the probe's socket, whose public address the other party knows. None goes to that socket,
/// nor to a name: the other party could make its look-up last.
Handle<StunConn> P2pPath::startCheck(Target target, const String& host, int port) {
    if (!Common::isHostAddress(host) || (host == _local.secondHost && port == _local.secondPort))
        return {};
    const Handle<StunConn> check = addCandidate(target);
    check->setSender(_netDriver->connect("udp", "", _local.secondPort, host, port, check));
    check->startBinding();
    return check;
}

void P2pPath::adopt(const Handle<StunConn>& conn) {
    const auto candidate = _candidates.find(conn);
    if (candidate == _candidates.end() || candidate->second >= _bestRank)
        return;
    if (_bestRank == INT_MAX)
        logSession("p2p connect success.");
    _bestRank = candidate->second;
    enter(State::Connected);
    _carrier->addPath(PathP2p, conn, conn->getProtocol());
}

void P2pPath::stop() {
    _carrier->removePath(PathP2p);
    answerPending(false);
    closeProbe();
    closeCandidates();
}

void P2pPath::reset() {
    stop();
    _state = State::Idle;
    _sinceReconnect.reset();
    _tries = 0;
    _bestRank = INT_MAX;
    _log.clear();
}

} // namespace Client
