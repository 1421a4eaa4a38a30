#pragma once

#include "rtc/src/client/room/media/PerActorRoute.h"
#include "rtc/src/client/room/media/ServerRoute.h"

namespace vyx {

/// The media half of a room: its streams, the route that their packets take, and the way between the two.
class RoomMedia {
public:
    explicit RoomMedia(RoomState& state);

    /// Before the first actor is listed. Only the first call counts.
    void chooseRoute(bool perActor);
    /// When the server has told of ourselves.
    void updateIdentity() { _serverRoute.updateIdentity(); }

    bool isPerActor() const { return _isPerActor; }
    MediaRoute& route() { return _isPerActor ? static_cast<MediaRoute&>(_perActorRoute) : _serverRoute; }
    RoomChannels& channels() { return _channels; }

    void subscribe(const std::string& id, Subscription levels);
    void unsubscribe(const std::string& id);
    /// To be called for each new actor: those who were there have been asked by `subscribe`.
    void requestScreenOf(const std::string& actorId);

    void recvMediaPacket(rtc::ByteSpan datagram);
    void onVideoEvent(const VideoEvent& event);
    /// Tells the video streams the round trip, for which they have no reports of their own.
    void shareRoundTrip();

private:
    int sendMediaPacket(rtc::qod::PacketType type, StreamId stream, rtc::ByteSpan packet, bool isRtp, uint32_t info);
    uint8_t flagByte(rtc::qod::PacketType type, uint32_t info) const;
    void play(const rtc::qod::QodHeader& header, rtc::ByteSpan payload);

    void OnCaptureFrame(StreamId stream, uint32_t rate);
    void onStreamKeyFrameWanted(StreamId stream);
    void onRenderFrameRate(StreamId stream, uint32_t rate);

    RoomState& _state;
    MediaStreams& _streams;
    RoomChannels _channels;
    ServerRoute _serverRoute;
    PerActorRoute _perActorRoute;
    std::once_flag _routeChosen;
    std::atomic<bool> _isPerActor = false;
};

} // namespace vyx
