#include "rtc/media/video/send/RateControl.h"

#include "rtc/src/toolbox/Stopwatch.h"

#include <sys/utsname.h>

namespace qivmme {
namespace {

std::string hardwareModel() {
    utsname system{};
    uname(&system);
    return system.machine;
}

uint16_t saturated(uint32_t value) {
    return static_cast<uint16_t>(std::min<uint32_t>(value, UINT16_MAX));
}

/// The share of its target that the encoder gets in a mode in which it has been overshooting.
double shareIn(BitrateMode mode) {
    return mode == BitrateMode::Minimal ? 0.7 : mode == BitrateMode::Reduced ? 0.85 : 1.0;
}

} // namespace

RateControl::RateControl(int channel, VideoLink& link)
    : _link(link), _estimation(channel, [this](int level) { _networkClass = level; }),
      _optimizer(channel, *this, hardwareModel()) {
    _optimizer.SetSender(this);
    _optimizer.EnableResolutionControl(false);
    _optimizer.EnableFrameDropper(false);
    _optimizer.PreferSpatialOverTemporal(false);
}

void RateControl::setCodec(const VideoCodec& codec, const LayerPlan& layers) {
    _estimation.SetSendBitrate(codec.startBitrate * 1000, saturated(codec.minBitrate), saturated(codec.maxBitrate));
    start(codec, layers, codec.startBitrate);
}

void RateControl::updateCodec(const VideoCodec& codec, const LayerPlan& layers) {
    const auto limited = [&](uint32_t kbps) {
        return std::min(std::max(kbps, codec.minBitrate), codec.maxBitrate != 0 ? codec.maxBitrate : kbps);
    };
    _estimation.SetSendBitrate(limited(_estimation.AvailableBandwidth().value_or(_target.kbps)) * 1000,
                               saturated(codec.minBitrate), saturated(codec.maxBitrate));
    start(codec, layers, limited(_target.kbps));
}

void RateControl::start(const VideoCodec& codec, const LayerPlan& layers, uint32_t kbps) {
    _target = {kbps, codec.maxFrameRate};
    _optimizer.SetEncodingData({
        .type = static_cast<SendCodecType>(codec.type),
        .maxKbps = codec.maxBitrate,
        .minKbps = codec.minBitrate,
        .maxFrameRate = static_cast<float>(codec.maxFrameRate),
        .startKbps = kbps,
        .size = {static_cast<uint16_t>(layers.back().width), static_cast<uint16_t>(layers.back().height)},
        .layers = static_cast<int>(layers.size()),
    });
    _optimizer.SetMaxPayloadSize(static_cast<int>(_link.rtp()->sender.maxPayload()));
    setFixedRate(_fixedRate, 0);
}

void RateControl::setFixedRate(bool on, uint32_t kbps) {
    _fixedRate = on;
    _fixedKbps = !on ? 0 : kbps != 0 ? saturated(kbps) : _fixedKbps;
    if (_fixedKbps != 0 && _target.frameRate != 0) {
        _optimizer.OnReceivedTmmbr(_fixedKbps);
        _optimizer.SetTargetRates(_optimizer.targetKbps(), 0, 0);
    }
}

void RateControl::switchProtection(bool on, const LossProtection::Methods& methods, FrameSender::FecTypes types) {
    _methods = on ? methods : LossProtection::Methods{_methods.nack && !methods.nack, _methods.fec && !methods.fec};
    _optimizer.SetProtectionMethods(_methods);
    const auto rtp = _link.rtp();
    rtp->session.setNack(_methods.nack);
    if (on || !_methods.fec)
        rtp->sender.setFec(_methods.fec ? std::optional(types) : std::nullopt);
}

void RateControl::onFeedback(const rtp::Feedback& feedback, int64_t nowMs) {
    if (_fixedRate)
        return;
    if (feedback.maxBitrateBps)
        apply(_estimation.UpdateReceivedEstimate(saturated(*feedback.maxBitrateBps / 1000), nowMs));
    if (const auto& report = feedback.report) {
        const SentRates sent = sentRates();
        const auto rttMs = static_cast<uint32_t>(_link.rtp()->session.rttMs().value_or(0));
        apply(_estimation.UpdateLossReport(report->extendedHighestSequence, sent.video + sent.fec + sent.nack,
                                           saturated(rttMs), report->fractionLost, nowMs));
    }
}

void RateControl::apply(const std::optional<SendBandwidthEstimation::Update>& update) {
    if (update)
        _optimizer.SetTargetRates(update->rate / 1000, update->loss, update->rttMs);
}

EncodeTarget RateControl::target() const {
    EncodeTarget target = _target;
    target.kbps = static_cast<uint32_t>(target.kbps * shareIn(_mode));
    return target;
}

OptimizedSender::SentRates RateControl::sentRates() {
    const int64_t nowMs = rtc::monotonicMs();
    const auto rtp = _link.rtp();
    const uint32_t all = rtp->session.sender().sent().bitRate(nowMs);
    const uint32_t fec = std::min(rtp->sender.fecSent().bitRate(nowMs), all);
    return {all - fec, rtp->session.sender().resent().bitRate(nowMs), fec};
}

int RateControl::setMode(BitrateMode mode) {
    _mode = mode;
    return 0;
}

void RateControl::setRates(uint32_t kbps, uint32_t frameRate) {
    _target.kbps = kbps;
    _target.frameRate = static_cast<int>(frameRate);
}

int RateControl::setEncodeSize(uint32_t, EncodeSize size, int) {
    _target.width = size.width;
    _target.height = size.height;
    return 0;
}

OptimizedSender::SentRates RateControl::setProtection(const Protection& protection) {
    _link.rtp()->sender.setProtection(protection);
    _link.rtp()->session.setNack(protection.nack);
    return sentRates();
}

void RateControl::setApplicationData(uint8_t subtype, rtc::ByteSpan data) {
    _link.rtp()->session.sender().extensions().SetRTPApplicationSpecificData(subtype, data, 1, false);
}

void RateControl::sendRtcpApp(uint8_t subtype, uint32_t name, rtc::ByteSpan data) {
    _link.rtp()->session.sendApp({subtype, name, {data.begin(), data.end()}});
}

void RateControl::limitTmmbr(uint32_t minKbps, uint32_t maxKbps, float fraction) {
    _receiveLimit = {minKbps, maxKbps, fraction};
}

} // namespace qivmme
