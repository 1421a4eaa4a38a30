#include "peers/cloud/media/RelayEndpoint.h"

#include "rtc/external/src/Client/media/MediaCarrier.h"

using Client::PathContent, Client::PathPeerContent;
using Common::Connection, Common::Handle, Common::Stream;
using Endpoint::P2pEndpointAgent, Endpoint::P2pHost;

namespace peers {
namespace {

/// A client expects its paths 1 and 2 to cross, and reads reports so. They can only where both exist; elsewhere each
/// path keeps its number, and the reports are crossed instead. False when the packet stays as it is.
bool cross(const MediaOptions& options, Mpath::MpathHeader& header, Stream& body) {
    if (!options.directContent)
        return false;
    if (options.p2p) {
        if (header.path != PathPeerContent && header.path != PathContent)
            return false;
        header.path = header.path == PathContent ? PathPeerContent : PathContent;
        return true;
    }
    auto report = header.type == Mpath::PacketType::Report ? Mpath::Report::decode(body) : std::nullopt;
    if (!report)
        return false;
    report->swapCrossingPaths();
    body = report->encode();
    return true;
}

} // namespace

void RelayEndpoint::onRecvData(const Handle<Connection>&, const Stream& packet) {
    const Handle<RelayEndpoint> partner = _partner;
    Stream body = packet;
    auto header = Mpath::MpathHeader::takeFrom(body);
    if (!partner || !header || header->path == Client::PathP2p)
        return;
    const bool isChanged = cross(options(), *header, body);
    if (isChanged)
        header->putBefore(body);
    partner->leg(header->path == PathContent ? ContentWay : EndpointWay).sendData(isChanged ? body : packet);
}

/// A party that isn't there yet makes its own offer when it comes.
void RelayEndpoint::p2pSync_begin(const Handle<Common::ServerCall>& call, const P2pHost& caller) {
    const Handle<RelayEndpoint> partner = _partner;
    const Handle<Connection> connection = partner && options().p2p ? partner->leg(EndpointWay).connection() : nullptr;
    const P2pEndpointAgent session(connection ? connection->createAgent("Client", false) : nullptr);
    if (!session)
        return p2pSync_end(call, false, {});
    const auto done = Common::makeAsync([call](int result, const auto& reply) {
        P2pHost callee;
        const bool accepted = P2pEndpointAgent::p2pSync_end(result, reply, callee);
        p2pSync_end(call, accepted, callee);
    });
    session.p2pSync_begin(done, caller);
}

} // namespace peers
