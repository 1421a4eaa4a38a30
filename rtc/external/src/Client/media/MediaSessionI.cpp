#include "rtc/external/src/Client/media/MediaSessionI.h"

#include "Common/Time.h"
#include "Common/Util.h"
#include "rtc/external/src/Client/media/PathFactors.h"
#include "rtc/external/src/Client/media/SessionLog.h"
#include "rtc/external/src/Content/Content.h"

using Common::getCurTicks, Common::Handle, Common::makeAsync, Common::makeHandle, Common::ObjectAgent;
using Common::String, Common::StrSet, Common::StrStrMap;
using Content::ContentDirectAgent;
using Endpoint::EndpointAgent;

namespace Client {
namespace {

/// A network that has only just come up gets this long before failures count.
constexpr unsigned EarlyMs = 3000;

const char* nameOf(const ServerLink::Attempt& attempt) {
    return attempt.isReconnect ? "reconnect" : "connect";
}

} // namespace

Handle<MediaSession> MediaSession::create(const Handle<SessionHost>& host, const Handle<MediaListener>& listener) {
    const Handle<Common::Application> application = host ? host->getApplication() : nullptr;
    const Handle<Common::NetDriver> netDriver = application ? application->getNetDriver() : nullptr;
    if (!netDriver)
        return {};
    const auto session = makeHandle<MediaSessionI>(host, listener, application, netDriver);
    host->addScheduler(session);
    return session;
}

MediaSessionI::MediaSessionI(Handle<SessionHost> host, Handle<MediaListener> listener,
                             const Handle<Common::Application>& application, const Handle<Common::NetDriver>& netDriver)
    : _host(std::move(host)), _carrier(makeHandle<MediaCarrier>(MediaCarrier::Role::Client, application, netDriver)),
      _selector(_carrier->selector()), _streams(_carrier->streams()),
      _p2p(makeHandle<P2pPath>(_carrier, application, netDriver)), _listener(std::move(listener)) {
    _host->mediaIncRef();
}

// A session that was made while its client ended has never been closed.
MediaSessionI::~MediaSessionI() {
    _p2p->close();
    _carrier->close();
    _streams.closeAll();
    _host->mediaDecRef();
}

// Connecting

bool MediaSessionI::connect(const String& objectId, const String& param, const StrSet& set, const StrStrMap& map) {
    Lock lock(_mutex);
    if (_closed || !_objectId.empty() || objectId.empty())
        return false;
    logSession("connect begin:" + objectId + "-***"); // the parameter is the room's ticket
    _objectId = objectId;
    _connectParam = param;
    _connectSet = set;
    _connectMap = map;
    _startTicks = getCurTicks();
    if (!_endpoint.setServer(_host, objectId))
        return false;
    lock.unlock();
    onSchd();
    return true;
}

void MediaSessionI::onSchd() {
    _carrier->schedule();
    Lock lock(_mutex);
    if (_closed || _objectId.empty())
        return;
    const bool isCutOff = _endpoint.hasGivenUp() && !_endpoint.isHeard() && !_content.isHeard() && !_p2p->isHeard();
    if (isCutOff && _listener && !std::exchange(_hasToldFailure, true)) {
        const Handle<MediaListener> listener = _listener;
        const String reason = _endpoint.failure();
        lock.unlock();
        Common::setLastReason(reason);
        return listener->onConnectResult(false, {}, {});
    }
    if (_endpoint.dropLost())
        removeEndpointPaths();
    if (_content.dropLost())
        _carrier->removePath(PathContent);

    const bool isEarly = getCurTicks() - _startTicks < EarlyMs;
    // Between two clients it may be the other's network, and there are other paths.
    const bool isUnheard = !_p2pAllowed && _selector.isUnheard(PathEndpoint);
    const Attempt atEndpoint = _endpoint.nextAttempt(isEarly, isUnheard);
    const Attempt atContent = _endpoint.connection() ? _content.nextAttempt(isEarly) : Attempt();
    const bool p2pAllowed = _p2pAllowed;
    const bool hearsAgain = _endpoint.hearsAgain();
    lock.unlock();

    if (hearsAgain)
        _host->checkLogin();
    if (atEndpoint.agent)
        callEndpoint(atEndpoint);
    if (atContent.agent)
        callContent(atContent);
    if (p2pAllowed)
        _p2p->schedule();
}

void MediaSessionI::callEndpoint(const Attempt& attempt) {
    logSession(String(nameOf(attempt)) + "Endpoint begin:" + String(attempt.tries));
    const EndpointAgent endpoint(attempt.agent->agent());
    const Handle<MediaSessionI> self = this;
    if (attempt.isReconnect) {
        const auto done = makeAsync([self, attempt](int result, const auto& reply) {
            self->onEndpointReconnected(attempt, EndpointAgent::reconnect_end(result, reply));
        });
        return endpoint.reconnect_begin(done, ServerTie::callParams());
    }
    const auto done = makeAsync([self, attempt](int result, const auto& reply) {
        StrSet contentKeys;
        StrStrMap settings;
        const bool succeeded = EndpointAgent::connect_end(result, reply, contentKeys, settings);
        self->onEndpointConnected(attempt, succeeded, contentKeys, settings);
    });
    endpoint.connect_begin(done, _connectParam, _connectSet, _connectMap, ServerTie::callParams());
}

void MediaSessionI::callContent(const Attempt& attempt) {
    logSession(String(nameOf(attempt)) + "Content begin:" + String(attempt.tries));
    const auto done = makeAsync([self = Handle(this), attempt](int result, const auto& reply) {
        self->onContentAnswered(attempt, attempt.isReconnect ? ContentDirectAgent::reconnect_end(result, reply)
                                                             : ContentDirectAgent::connect_end(result, reply));
    });
    const ContentDirectAgent content(attempt.agent->agent());
    if (attempt.isReconnect)
        content.reconnect_begin(done, _objectId, ServerTie::callParams());
    else
        content.connect_begin(done, _objectId, _contentKeys, ServerTie::callParams());
}

/// True when the server has accepted the session. The agent that is left over ends with the attempt, after the lock.
bool MediaSessionI::conclude(ServerLink& link, Attempt& attempt, bool succeeded, const String& logPrefix) {
    if (_closed)
        return false;
    logSession(logPrefix + nameOf(attempt) + (succeeded ? " success" : " failed"),
               succeeded ? Common::LogDebug : Common::LogWarning);
    if (succeeded)
        link.succeed(attempt);
    else
        link.fail(Common::getLastReason());
    return succeeded;
}

void MediaSessionI::onEndpointConnected(Attempt attempt, bool succeeded, const StrSet& contentKeys,
                                        const StrStrMap& settings) {
    Lock lock(_mutex);
    if (!conclude(_endpoint, attempt, succeeded, ""))
        return;
    _contentKeys = contentKeys;
    applySettings(settings);
    addEndpointPaths();
    _hasToldFailure = false;
    const Handle<MediaListener> listener = _listener;
    lock.unlock();
    if (listener)
        listener->onConnectResult(true, contentKeys, settings);
}

void MediaSessionI::onEndpointReconnected(Attempt attempt, bool succeeded) {
    Lock lock(_mutex);
    if (!conclude(_endpoint, attempt, succeeded, ""))
        return;
    addEndpointPaths();
    _p2p->onReconnected();
    lock.unlock();
    _host->checkLogin();
}

void MediaSessionI::onContentAnswered(Attempt attempt, bool succeeded) {
    Lock lock(_mutex);
    if (!conclude(_content, attempt, succeeded, "direct "))
        return;
    if (_content.connection())
        _carrier->addPath(PathContent, _content.connection(), _content.protocol());
    lock.unlock();
    if (attempt.isReconnect)
        _host->checkLogin();
}

void MediaSessionI::applySettings(const StrStrMap& settings) {
    if (const auto content = settings.find("out.directContent"); content != settings.end())
        _content.setServer(_host, content->second);
    if (const auto p2p = settings.find("out.p2p"); p2p != settings.end())
        _p2pAllowed = p2p->second == "1";
    if (const auto text = settings.find("out.mpathFactor"); text != settings.end()) {
        const auto factors = parsePathFactors(text->second);
        _selector.setPathFactor(factors);
        logSession(Common::formatString("setPathFactor: %f,%f,%f,%f", factors[0], factors[1], factors[2], factors[3]));
    }
}

void MediaSessionI::addEndpointPaths() {
    const Handle<Common::Connection>& connection = _endpoint.connection();
    if (!connection)
        return;
    _p2p->setEndpoint(_endpoint.agent()->agent(), connection);
    _carrier->addPath(PathEndpoint, connection, _endpoint.protocol());
    if (_p2pAllowed)
        _carrier->addPath(PathPeerContent, connection, _endpoint.protocol());
}

// Losing connections. Their paths go with them, or the selector would send into the void until the peer's reports
// tell it better, seconds later.

void MediaSessionI::removeEndpointPaths() {
    _carrier->removePath(PathPeerContent);
    _carrier->removePath(PathEndpoint);
    _p2p->setEndpoint({}, {});
}

void MediaSessionI::onNetworkChanged() {
    logSession("onNetworkChanged");
    const Lock lock(_mutex);
    removeEndpointPaths();
    _carrier->removePath(PathContent);
    _endpoint.onNetworkChanged();
    _content.onNetworkChanged();
    _p2p->restart();
    _startTicks = getCurTicks();
}

// Closing

void MediaSessionI::close() {
    logSession("close");
    const Handle<MediaSessionI> alive = this;
    Lock lock(_mutex);
    if (std::exchange(_closed, true))
        return;
    _p2p->close();
    _carrier->close();
    const Handle<MediaListener> releasedAfterUnlock = std::move(_listener);
    const ServerLink endpoint = std::move(_endpoint);
    const ServerLink content = std::move(_content);
    lock.unlock();

    if (endpoint.connection())
        releaseEndpoint(endpoint.agent());
    _host->removeScheduler(this);
}

/// The call holds the agent, whose connection would not carry it otherwise.
void MediaSessionI::releaseEndpoint(const Handle<ServerAgent>& server) {
    const auto count = [&](const char* name) {
        String value;
        _selector.getConfig(name, value);
        return value.toLong(0);
    };
    EndpointAgent(server->agent())
        .release_begin(makeAsync([server](int, const auto&) {}), {count("Mpath.P2pBytes"), count("Mpath.ServerBytes")});
}

// Statistics

bool MediaSessionI::getConfig(const String& name, String& value) {
    return !_selector.isClosed() && _selector.getConfig(name, value);
}

bool MediaSessionI::getStatistic(const String& name, String& value) {
    const Lock lock(_mutex);
    if (_closed)
        return false;
    if (name == "EndpointHost")
        value = _endpoint.host();
    else if (name == "ContentHost")
        value = _content.host();
    else
        return _selector.getStatistic(name, value);
    return true;
}

String MediaSessionI::getReport() {
    Lock lock(_mutex);
    if (_closed)
        return {};
    const String servers = "Server1: " + _endpoint.host() + "\r\nServer2: " + _content.host() + "\r\n\r\n";
    lock.unlock();
    return servers + _selector.getStatusText() + _streams.getStatus() + _p2p->getLog();
}

} // namespace Client
