#include "rtc/src/Common/runtime/adapters/AdapterEndpoinI.h"

#include "Common/Log.h"
#include "Common/Random.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"

namespace Common {
namespace {

constexpr int RandomAttempts = 3;
constexpr int LowestDefaultPort = 10'000;
constexpr int HighestDefaultPort = 20'000;
constexpr int SmallRange = 32;

String takeOption(Endpoint& endpoint, const char* key) {
    const auto option = endpoint.options.extract(key);
    return option ? option.mapped() : String();
}

} // namespace

AdapterEndpoinI::AdapterEndpoinI(const Handle<AdapterI>& adapter, Endpoint endpoint)
    : _adapter(adapter), _configuredHost(endpoint.host),
      _scrambled(endpoint.protocol == "stcp" || endpoint.protocol == "sudp"), _zipThreshold(endpoint.zipThreshold),
      _minPort(takeOption(endpoint, Endpoint::MinPort).toInt(-1)),
      _maxPort(takeOption(endpoint, Endpoint::MaxPort).toInt(-1)), _endpoint(std::move(endpoint)) {
    if (takeOption(_endpoint, Endpoint::DefaultMaps) == "1")
        _endpoint.options.merge(adapter->manager().defaults().hostMaps);
}

void AdapterEndpoinI::checkListen() {
    if (std::lock_guard lock(_mutex); _listener || choosePortAndListen())
        return;
    logFault("AdapterEndpoinI::checkListen error:");
}

// The port that was tried last stays, so that a listener that has failed comes back where its peers know it.
bool AdapterEndpoinI::choosePortAndListen() {
    if (_endpoint.port != 0)
        return listenOn(_endpoint.port);

    const bool hasRange = _minPort >= 1 && _minPort <= _maxPort && _maxPort < 65'536;
    const int lowest = hasRange ? _minPort : LowestDefaultPort;
    const int highest = hasRange ? _maxPort : HighestDefaultPort;
    for (int attempt = 0; highest - lowest > SmallRange && attempt < RandomAttempts; ++attempt) {
        if (listenOn(lowest + int(getRand(highest - lowest))))
            return true;
    }
    if (!hasRange)
        return listenOn(0);
    for (int port = lowest; port <= highest; ++port) {
        if (listenOn(port))
            return true;
    }
    return false;
}

bool AdapterEndpoinI::listenOn(int port) {
    NetDriver& driver = _adapter->manager().driver();
    const bool overUdp = _endpoint.protocol == "udp" || _endpoint.protocol == "sudp";

    _listener = driver.listen(overUdp ? "udp" : "tcp", _configuredHost, port, this);
    bool listening = _listener && _listener->getLocal(_endpoint.host, _endpoint.port);
    if (listening && overUdp && _endpoint.hasFlag(Endpoint::PairTcp)) {
        _pairListener = driver.listen("tcp", _configuredHost, _endpoint.port, this);
        listening = bool(_pairListener);
    }
    if (!listening) {
        closeListeners();
        _endpoint.host = _configuredHost;
        _endpoint.port = port;
    }
    return listening;
}

void AdapterEndpoinI::closeListeners() {
    for (Handle<NetSender>* listener : {&_pairListener, &_listener}) {
        if (const Handle<NetSender> open = std::move(*listener))
            open->close();
    }
}

void AdapterEndpoinI::close() {
    std::lock_guard lock(_mutex);
    closeListeners();
}

std::optional<Endpoint> AdapterEndpoinI::getEndpoint() const {
    std::lock_guard lock(_mutex);
    return _listener ? std::optional(_endpoint) : std::nullopt;
}

Handle<NetReceiver> AdapterEndpoinI::recvConnection(const Handle<NetSender>& sender) {
    const String protocol = (_scrambled ? "s" : "") + sender->getProtocol();
    const Handle<ConnectionI> connection = _adapter->manager().connections().createConnection(protocol, _zipThreshold);
    if (!connection) {
        delayRelease(sender);
        return nullptr;
    }
    _adapter->adopt(*connection, sender);

    String host;
    int port = 0;
    sender->getRemote(host, port);
    log(LogDebug, "Common", "AdapterEndpoinI::recvConnection from:" + host + ":" + String(port));
    return connection->getNetReceiver();
}

void AdapterEndpoinI::onConnClose() {
    close();
    logFault("AdapterEndpoinI::onConnClose:");
}

void AdapterEndpoinI::logFault(const char* what) const {
    std::unique_lock lock(_mutex);
    const String endpoint = encodeEndpoint(_endpoint);
    lock.unlock();
    log(LogError, "Common", what + _adapter->getName() + ":" + endpoint);
}

} // namespace Common
