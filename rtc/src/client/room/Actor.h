#pragma once

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/client/room/MediaStreams.h"
#include "rtc/src/client/signalling/Records.h"

#include <atomic>
#include <mutex>

namespace vyx {

/// The layers that we receive of a camera or of the screen. It is aligned to be read and written atomically.
struct alignas(8) Subscription {
    int spatial = -1;
    int temporal = -1;

    bool isActive() const { return spatial >= 0 && temporal >= 0; }
};

/// The values of the event VideoState.
enum class RenderState { Rendering = 1, Stalled = 2, NoneExpected = 3 };

/// One participant of a room, ourselves included. Any thread may use it.
class Actor {
public:
    explicit Actor(std::string actorId) : id(std::move(actorId)) {}
    virtual ~Actor() = default;

    ActorInfo info() const;
    virtual void setInfo(const ActorInfo& info);
    /// Takes the members that the object has.
    void updateFromJson(const JsonValue& value);

    int idx() const { return _idx; }
    bool hasRole(VyxActorRole role) const { return _roles & role; }
    bool hasState(VyxActorState state) const { return _states & state; }
    bool sendsAudio() const { return hasState(VyxStateAudioOn) && !hasState(VyxStateMuted); }
    bool sendsVideo() const { return hasState(VyxStateCameraOn) && !hasState(VyxStateCameraPaused); }

    std::string renderTag() const;
    void setRenderTag(const std::string& tag);

    /// In percent. It falls to 0 when it hasn't been set for half a second.
    int audioLevel() const;
    void setAudioLevel(int percent);

    /// Starts the wait for the pictures of a new stream.
    void resetRenderState();
    /// Gives the state that follows from a stream's frame rate, if it is a new one.
    std::optional<RenderState> noteRenderRate(uint32_t framesPerSecond);

    const std::string id;
    /// RoomChannels alone changes these three.
    std::atomic<StreamId> audioStream = 0;
    std::atomic<StreamId> videoStream = 0;
    std::atomic<Subscription> subscription = Subscription{};

private:
    // Every packet reads these.
    std::atomic<int> _idx = 0;
    std::atomic<uint32_t> _roles = 0;
    std::atomic<uint32_t> _states = 0;

    mutable std::mutex _mutex;
    std::string _nick;
    std::string _renderTag;
    int _audioLevel = 0;
    int64_t _audioLevelTime = 0;
    RenderState _renderState = RenderState::NoneExpected;
    int64_t _renderTime = 0;
};

} // namespace vyx
