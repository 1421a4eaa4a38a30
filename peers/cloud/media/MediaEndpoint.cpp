#include "peers/cloud/media/MediaEndpoint.h"

using Common::Connection, Common::Handle, Common::String, Common::StrSet, Common::StrStrMap;

namespace peers {

bool MediaEndpoint::connect(const Call& call, const String& param, const StrSet&, const StrStrMap&, StrSet& contentKeys,
                            StrStrMap& settings) {
    if (!admits(param))
        return false;
    std::unique_lock lock(_mutex);
    const bool isFirst = !_wasConnected[EndpointWay];
    if (!attach(EndpointWay, call->getConnection()))
        return false;
    lock.unlock();

    if (options().directContent) {
        contentKeys = {_contentKey};
        settings["out.directContent"] = _setup.contentId;
    }
    if (options().p2p)
        settings["out.p2p"] = "1";
    if (!options().pathFactors.empty())
        settings["out.mpathFactor"] = options().pathFactors;
    if (isFirst)
        onConnected();
    return true;
}

bool MediaEndpoint::reconnect(const Call& call) {
    const std::lock_guard lock(_mutex);
    return _wasConnected[EndpointWay] && attach(EndpointWay, call->getConnection());
}

bool MediaEndpoint::connectContent(const Handle<Connection>& connection, const StrSet* keys) {
    const std::lock_guard lock(_mutex);
    return (keys ? keys->contains(_contentKey) : _wasConnected[ContentWay]) && attach(ContentWay, connection);
}

bool MediaEndpoint::attach(Way way, const Handle<Connection>& connection) {
    if (_closed || !connection)
        return false;
    _wasConnected[way] = true;
    leg(way).attach(connection, receiver());
    onWayChanged(way, true);
    return true;
}

void MediaEndpoint::schedule() {
    for (const Way way : {EndpointWay, ContentWay}) {
        leg(way).schedule();
        const std::lock_guard lock(_mutex);
        if (const Handle<Connection> connection = leg(way).connection(); connection && connection->isReleased()) {
            leg(way).detach();
            onWayChanged(way, false);
        }
    }
    onSchedule();
}

/// The client ends the connection itself, when it has the answer.
bool MediaEndpoint::release(const Call& call, const Endpoint::EndpointStatistics& statistics) {
    std::unique_lock lock(_mutex);
    _releasedWith = statistics;
    lock.unlock();
    end(call->getConnection());
    return true;
}

void MediaEndpoint::close() {
    end({});
}

void MediaEndpoint::end(const Handle<Connection>& spared) {
    std::unique_lock lock(_mutex);
    if (std::exchange(_closed, true))
        return;
    lock.unlock();
    for (const Handle<MediaLeg>& leg : _legs)
        if (const Handle<Connection> connection = leg->detach(); connection && connection != spared)
            connection->release();
    onClosed();
}

bool MediaEndpoint::isClosed() const {
    const std::lock_guard lock(_mutex);
    return _closed;
}

std::optional<Endpoint::EndpointStatistics> MediaEndpoint::releasedWith() const {
    const std::lock_guard lock(_mutex);
    return _releasedWith;
}

} // namespace peers
