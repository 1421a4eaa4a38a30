#pragma once

#include "rtc/src/client/room/media/ActorSession.h"
#include "rtc/src/client/room/media/AdaptationRules.h"
#include "rtc/src/client/room/media/RoomChannels.h"

namespace vyx {

/// Our media goes to each other actor through that actor's own session, and the encoder makes the layers that any of
/// them gets.
class PerActorRoute final : public MediaRoute {
public:
    PerActorRoute(RoomState& state, RoomChannels& channels) : _state(state), _channels(channels) {}

    /// Has the actor list make ActorSessions. It must still be empty.
    void activate();

    int send(const rtc::qod::QodHeader& header, rtc::ByteSpan payload) override;
    void receiveControl(uint16_t senderIndex, rtc::ByteSpan datagram) override;
    bool acceptMedia(const rtc::qod::QodHeaderInfo& header) override;
    void process() override;
    void requestLayers(VideoKind kind, const std::string& id, Subscription levels) override;
    void requestKeyFrame(VideoKind kind, const std::string& id) override;
    uint32_t captureFrameRate() const override { return _captureFrameRate; }
    void setCaptureFrameRate(uint32_t rate) override { _captureFrameRate = rate; }
    std::optional<LinkStatistics> statistics(const std::optional<std::string>& actorId) const override;

private:
    using Sessions = std::vector<std::shared_ptr<ActorSession>>;

    Sessions others() const;
    /// Whom a request about a picture goes to.
    Sessions sourcesOf(const std::string& id) const;
    std::shared_ptr<ActorSession> sender(uint16_t index) const;
    void updateEncoder(VideoKind kind, const Sessions& receivers, LayerLevels& encoded);

    RoomState& _state;
    RoomChannels& _channels;
    std::atomic<uint32_t> _captureFrameRate = FullFrameRate;
    /// Only `process` uses these.
    LayerLevels _cameraLevels{};
    LayerLevels _screenLevels{};
};

} // namespace vyx
