#pragma once

#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/client/room/media/AdaptationRules.h"
#include "rtc/src/client/room/media/RoomChannels.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace vyx {

/// Fits what we send to what the room server asks for and the upload can carry: the layers of the camera and the
/// screen, key frames, and the protection against loss. It has no lock, since a session calls one observer at a time.
class RoomAdaptation final : public rtc::qod::QodcFeedbackObserver, public rtc::qod::QodcNetworkObserver {
public:
    RoomAdaptation(RoomState& state, RoomChannels& channels, rtc::qod::QodQodcImpl& session);

    void OnKeyFrameRequest(uint16_t targetIndex, rtc::qod::PacketType streamType) override;
    void OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const LayerLevels& levels,
                                   bool needFIR) override;
    void OnLossRate(uint8_t percent) override;
    void OnBitrate(rtc::qod::BitrateKind kind, uint32_t bps) override;
    /// The server's view of the actors' connections, which is passed on to the caller.
    void OnAppData(rtc::ByteSpan data) override;

    // Any thread may use these.
    std::atomic<uint32_t> captureFrameRate = FullFrameRate;
    std::atomic<uint32_t> upBitrate = 0;
    std::atomic<uint32_t> downBitrate = 0;
    /// Of what we send, as the server reports it.
    std::atomic<int> lossPercent = 0;

private:
    struct Source {
        LayerLevels wanted{};
        LayerLevels sent{};
        rtc::Stopwatch sinceKeyFrame = rtc::Stopwatch::due();
    };

    Source& source(VideoKind kind) { return kind == VideoKind::Camera ? _camera : _screen; }
    void updateRequiredUpload();
    void recomputeBudget(uint32_t upload);
    void selectVideoLevels(bool force);
    void selectScreenLevels(bool force);
    void send(VideoKind kind, const LayerLevels& levels, bool force);
    void adaptAudioFec(int lossPercent);
    void adaptVideoFec(int lossPercent);

    RoomState& _state;
    RoomChannels& _channels;
    rtc::qod::QodQodcImpl& _session;
    const bool _bitrateControl;
    Source _camera;
    Source _screen;
    /// What is left for video, and how much of that the screen takes.
    uint32_t _videoBudget = 0;
    uint32_t _screenBudget = 0;
    std::string _lastActorQuality;
};

} // namespace vyx
