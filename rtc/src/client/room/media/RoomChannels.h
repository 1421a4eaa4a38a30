#pragma once

#include "rtc/src/client/room/RoomState.h"

#include <set>

namespace vyx {

/// Opens and closes a room's streams as roles, states and subscriptions ask, and keeps the settings that our own
/// streams start with. A stream that can't be opened is reported, and the room goes on without it.
///
/// One lock covers every change, the calls into the components included. The stream ids are read without it, so the
/// threads that carry packets, which closing a stream waits for, never need it.
class RoomChannels {
public:
    using Sink =
        std::function<int(rtc::qod::PacketType type, StreamId stream, rtc::ByteSpan packet, bool isRtp, uint32_t info)>;

    RoomChannels(RoomState& state, Sink sink)
        : _state(state), _streams(state.services.streams), _sink(std::move(sink)) {}

    void alignActorMedia(const std::string& actorId);
    /// Says what our own caller has asked for, in the bits of `mask`. Any member may change our states, but none opens
    /// a stream of ours without it. Whether the room hears and sees us (muted, paused) stays the members' to decide.
    /// Gives whether it has changed, and our streams are to be aligned.
    bool setWantedStates(uint32_t states, uint32_t mask);
    /// Closes its streams and takes it out of the list.
    void removeActor(const std::string& actorId);
    /// Follows a change of the sharer.
    void alignScreen();
    /// `id` is another actor's or the room's. Gives which picture that is, or nothing for any other id.
    std::optional<VideoKind> subscribe(const std::string& id, Subscription levels);
    std::optional<VideoKind> unsubscribe(const std::string& id);
    /// From now on the pictures that we have subscribed to are sources of that stream; 0 ends it.
    void relayPicturesTo(StreamId target);
    /// Closes everything for good, and empties the actor list.
    void close();

    /// Each gives the component's result, or 0 while there is no such stream.
    int setVideoCapture(const std::string& captureId);
    int setScreenCapture(const std::string& captureId);
    int setAudioSendFile(const std::string& path);
    int setAdaptiveAspect(AdaptiveAspect aspect);
    void setEncoderLevels(VideoKind kind, bool keyFrame, const LayerLevels& levels);

    /// Our own streams; the screen's is also the one that receives.
    StreamId audioStream() const { return _audioStream; }
    StreamId videoStream(VideoKind kind) const { return video(kind).stream; }
    Subscription screenSubscription() const { return _screenSubscription; }

private:
    struct OwnVideo {
        std::atomic<StreamId> stream = 0;
        std::string captureId;
        LayerLevels levels{};
    };

    /// Runs `work` under the lock unless the room is closed, then reports the streams that failed to open.
    void change(const std::function<void()>& work);
    StreamId accept(const OpenedStream& opened);
    PacketSink sinkFor(rtc::qod::PacketType type) const;
    bool isOwn(const Actor& actor) const { return actor.id == _state.ownId; }
    /// For our own actor.
    bool isOn(const Actor& own, VyxActorState state) const { return own.hasState(state) && _wantedStates & state; }
    bool mayOpen(const Actor& actor) const { return isOwn(actor) || !_state.services.decoderRenderDisabled; }
    OwnVideo& video(VideoKind kind) { return kind == VideoKind::Camera ? _camera : _screen; }
    const OwnVideo& video(VideoKind kind) const { return kind == VideoKind::Camera ? _camera : _screen; }

    void createAudioChannel(Actor& actor);
    void createVideoChannel(Actor& actor);
    void createScreenShareChannel();
    void adopt(OwnVideo& own, StreamId stream);
    void destroyAudioChannel(Actor& actor);
    void destroyVideoChannel(Actor& actor);
    void closeScreenIfUnused();
    void closeScreen();
    void closeVideo(StreamId stream);
    void alignRelays();

    RoomState& _state;
    MediaStreams& _streams;
    const Sink _sink;

    std::mutex _mutex;
    bool _closed = false;
    std::vector<const char*> _failures;
    uint32_t _wantedStates = 0;
    std::atomic<StreamId> _audioStream = 0;
    std::string _audioSendFile;
    OwnVideo _camera;
    OwnVideo _screen;
    AdaptiveAspect _aspect;
    std::atomic<Subscription> _screenSubscription = Subscription{};
    StreamId _relayTarget = 0;
    std::set<StreamId> _relayed;
};

} // namespace vyx
