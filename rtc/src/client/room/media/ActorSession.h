#pragma once

#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/client/room/RoomState.h"
#include "rtc/src/client/room/media/ReceiverLayers.h"

namespace vyx {

/// An actor of a room in per-actor mode. It has a media session of its own, and gets those of our layers that it asks
/// for and its connection can carry.
class ActorSession final : public Actor,
                           rtc::qod::QodTransport,
                           rtc::qod::QodcFeedbackObserver,
                           rtc::qod::QodcNetworkObserver {
public:
    /// What the encoder must make for this actor.
    struct Demand {
        ReceiverLayers::Layer layer;
        bool keyFrame = false;
    };

    ActorSession(const std::string& actorId, RoomState& state, const std::atomic<uint32_t>& captureFrameRate);

    void setInfo(const ActorInfo& info) override;

    rtc::qod::QodQodcImpl& session() { return _session; }
    /// Sends sound, and the video packets of the actor's layers.
    void forward(const rtc::qod::QodHeader& header, rtc::ByteSpan payload);
    /// A wish for a key frame is told once.
    Demand takeDemand(VideoKind kind);
    LinkStatistics statistics() const { return LinkStatistics::of(_session, _upEstimate, _downEstimate); }

private:
    int SendPacket(rtc::ByteSpan datagram) override { return _state.sendMedia(id, datagram); }
    void OnKeyFrameRequest(uint16_t targetIndex, rtc::qod::PacketType streamType) override;
    void OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const LayerLevels& levels,
                                   bool needFIR) override;
    void OnBitrate(rtc::qod::BitrateKind kind, uint32_t bps) override;

    ReceiverLayers& layers(VideoKind kind) { return kind == VideoKind::Camera ? _camera : _screen; }
    void chooseLayers();

    RoomState& _state;
    const std::atomic<uint32_t>& _captureFrameRate;
    std::atomic<uint32_t> _upEstimate = 0;
    std::atomic<uint32_t> _downEstimate = 0;

    std::mutex _layersMutex;
    uint32_t _videoBudget = 0;
    ReceiverLayers _camera;
    ReceiverLayers _screen;

    rtc::qod::QodQodcImpl _session;
};

} // namespace vyx
