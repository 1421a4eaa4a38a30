#pragma once

#include "rtc/media/rate/SendBandwidthEstimation.h"
#include "rtc/media/rate/SendOptimizer.h"
#include "rtc/media/video/VideoLink.h"
#include "rtc/media/video/send/LayerPlan.h"

namespace qivmme {

/// Hosts the bandwidth estimation and the send optimizer of one channel: the peer's feedback goes in, the encoder's
/// target and the link's protection come out. Without feedback, as in a room, the target stays the codec's. It has no
/// lock, and takes the link's.
class RateControl final : private OptimizedEncoder, private OptimizedSender {
public:
    /// What the optimizer asks of the peer's rate when this device can't keep up with decoding.
    struct ReceiveLimit {
        uint32_t minKbps = 0;
        uint32_t maxKbps = 0;
        float fraction = 1;
    };

    RateControl(int channel, VideoLink& link);

    SendOptimizer& optimizer() { return _optimizer; }
    /// Starts again from the codec's start rate.
    void setCodec(const VideoCodec& codec, const LayerPlan& layers);
    /// The codec's limits or the layers' sizes have changed; the rate stays, within the limits.
    void updateCodec(const VideoCodec& codec, const LayerPlan& layers);
    /// A rate of 0 leaves the present one.
    void setFixedRate(bool on, uint32_t kbps);
    /// Switching on leaves only these methods on; switching off leaves the others as they are.
    void switchProtection(bool on, const LossProtection::Methods& methods, FrameSender::FecTypes types);
    void onFeedback(const rtp::Feedback& feedback, int64_t nowMs);

    EncodeTarget target() const;
    SentRates sentRates();
    /// 1 to 5, or 0 while the peer has told no estimate.
    int networkClass() const { return _networkClass; }
    ReceiveLimit receiveLimit() const { return _receiveLimit; }

private:
    void start(const VideoCodec& codec, const LayerPlan& layers, uint32_t kbps);
    void apply(const std::optional<SendBandwidthEstimation::Update>& update);

    int setMode(BitrateMode mode) override;
    void setRates(uint32_t kbps, uint32_t frameRate) override;
    int setChannelParameters(uint8_t, uint32_t) override { return 0; }
    void setQpState(int) override {}
    int setEncodeSize(uint32_t frameRate, EncodeSize size, int layers) override;
    void reduceCapture() override {}

    SentRates setProtection(const Protection& protection) override;
    void setApplicationData(uint8_t subtype, rtc::ByteSpan data) override;
    void sendRtcpApp(uint8_t subtype, uint32_t name, rtc::ByteSpan data) override;
    void useFixedRate() override { _fixedRate = true; }
    void limitTmmbr(uint32_t minKbps, uint32_t maxKbps, float fraction) override;

    VideoLink& _link;
    EncodeTarget _target;
    BitrateMode _mode = BitrateMode::Full;
    LossProtection::Methods _methods;
    bool _fixedRate = false;
    uint32_t _fixedKbps = 0;
    int _networkClass = 0;
    ReceiveLimit _receiveLimit;
    SendBandwidthEstimation _estimation;
    SendOptimizer _optimizer;
};

} // namespace qivmme
