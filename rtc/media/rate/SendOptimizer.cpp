// The send optimizer's bit rates. Its choice of size and frame rate is in SendOptimizerPicture.cpp.

#include "rtc/media/rate/SendOptimizer.h"

#include "rtc/media/rate/RateTrace.h"
#include "rtc/src/toolbox/Endian.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace qivmme {
namespace {

constexpr double MaxProtectionShare = 0.55;
constexpr uint32_t MinFixedKbps = 10;
constexpr uint32_t MinFrameRate = 5;
constexpr int64_t ResizeIntervalMs = 2000;

/// Application data: how much of its target the sender uses, in 1/255.
constexpr uint8_t SendRatioSubtype = 0;
/// An RTCP APP packet, "ENBR": the bit rate that is enough for our picture.
constexpr uint8_t EnoughRateSubtype = 1;
constexpr uint32_t EnoughRateName = 'E' << 24 | 'N' << 16 | 'B' << 8 | 'R';

bool isCompressed(SendCodecType type) {
    return type == SendCodecType::H264 || type == SendCodecType::H264Svc || type == SendCodecType::Vp8;
}

} // namespace

SendOptimizer::SendOptimizer(int traceId, OptimizedEncoder& encoder, std::string hardwareModel)
    : _traceId(traceId), _encoder(encoder), _hardwareModel(std::move(hardwareModel)), _modes(traceId, encoder),
      _reachedTargetTime(rtc::monotonicMs()) {}

void SendOptimizer::Reset() {
    _run = {};
    _run.protection.setMethods(_protectionMethods);
    _modes.reset();
    _qp.reset();
    if (_cpu)
        _cpu->Reset();
    _qpFrameRateAdaptation = true;
    _sender = nullptr;
}

void SendOptimizer::SetEncodingData(const Codec& codec) {
    _run.targetKbps = codec.startKbps;
    _qp.restart(codec.startKbps);
    _run.dropper.setRate(codec.startKbps);
    _run.maxFrameRate = _run.incomingFrameRate = codec.maxFrameRate;
    _run.configSize = _run.level = codec.size;
    _run.minSize = {std::max<uint16_t>(static_cast<uint16_t>(codec.size.width * 0.28), 128),
                    std::max<uint16_t>(static_cast<uint16_t>(codec.size.height * 0.28), 96)};
    SetRequiredBr(_run.codecType, codec.maxFrameRate, codec.size);
    SetCodecData(codec);
}

void SendOptimizer::SetCodecData(const Codec& codec) {
    _run.maxBitrateKbps = codec.maxKbps;
    _run.minBitrateKbps = codec.minKbps;
    _run.codecType = codec.type;
    _run.layers = std::max(codec.layers, 1);
    if (_cpu)
        _cpu->SetCodecType(codec.type);
    takeEncodeSize(codec.size);
}

void SendOptimizer::SetProtectionMethods(const LossProtection::Methods& methods) {
    _protectionMethods = methods;
    _run.protection.setMethods(methods);
}

void SendOptimizer::EnableBrSaveMode(bool on) {
    _modes.enableSaving(on, rtc::monotonicMs());
}

bool SendOptimizer::saves() const {
    return isCompressed(_run.codecType) && _modes.savingEnabled();
}

int SendOptimizer::SetTargetRates(uint32_t kbps, uint8_t loss, uint32_t rttMs) {
    const CodingTrace trace{_traceId};
    trace(TracePerformance, "MMEPERFORM_TEST:  receivedTMMBR: %d", kbps);
    trace(TraceStateInfo, "setrates:%d", kbps);
    if (_fixedRateMode) {
        _modes.forceSave();
        _run.level = GetTargetLevel(kbps);
        ApplyRates(_run.level, kbps);
        return 0;
    }

    if (saves())
        _modes.trackCongestion(kbps < _run.previousTargetKbps, rtc::monotonicMs());
    _run.previousTargetKbps = kbps;
    _run.targetKbps = Split(kbps, loss, rttMs);
    _run.level = GetTargetLevel(_run.targetKbps);
    const int result = _encoder.setChannelParameters(loss, rttMs);
    ApplyRates(_run.level, _run.targetKbps);
    return result;
}

/// The part of the allowed rate that goes to the picture.
uint32_t SendOptimizer::Split(uint32_t allowedKbps, uint8_t loss, uint32_t rttMs) {
    const int64_t now = rtc::monotonicMs();
    _run.protection.addReport(loss, rttMs, now);
    reserveForProtection(allowedKbps);

    const RequiredBitrates& required = _run.required;
    const double current = _run.targetKbps;
    double media = allowedKbps - _run.protectionKbps;
    if (media > current && required.enough > 0) {
        const double pace = std::clamp(1.2 - 0.2 * current / required.enough, 0.8, 1.2);
        media = std::trunc(current + (media - current) * pace);
    }
    if (required.max > 0)
        media = std::min<double>(media, required.max);
    media = withinCodecLimits(media);

    if (saves() && required.enough > 0) {
        const bool hasEnough = media >= 1.75 * required.enough || allowedKbps >= _run.maxBitrateKbps;
        _modes.trackSufficiency(hasEnough, now);
        if (hasEnough && _modes.mode() == BitrateMode::Save)
            media = std::min(media, 1.7 * required.enough);
    }
    return static_cast<uint32_t>(media);
}

void SendOptimizer::reserveForProtection(uint32_t allowedKbps) {
    if (!_run.protection.hasMethod()) {
        _run.protectionKbps = 0;
        _run.mediaShare = 1;
        return;
    }
    const Protection protection = _sender ? _run.protection.protection() : Protection{};
    const auto sent = UpdateProtection(protection);
    if (allowedKbps == 0) {
        _run.protectionKbps = 0;
        return;
    }

    const double allowed = allowedKbps;
    const double overhead = double(sent.nack) + sent.fec;
    if (const double total = overhead + sent.video; total > 0) {
        const double measured = std::trunc(allowed * overhead / total + 0.5);
        const double before = _run.protectionKbps == 0 ? measured : _run.protectionKbps;
        _run.protectionKbps = static_cast<uint32_t>(0.85 * before + 0.15 * measured);
        _run.mediaShare = 1 - _run.protectionKbps / allowed;

        // The measurement lags behind a factor that has just been raised.
        const double fecShare = protection.deltaFactor / (255.0 + protection.deltaFactor);
        if (fecShare + _run.mediaShare > 1) {
            _run.mediaShare = 1 - fecShare;
            _run.protectionKbps = static_cast<uint32_t>(allowed * fecShare);
        }
    }
    if (_run.protectionKbps > MaxProtectionShare * allowed) {
        _run.protectionKbps = static_cast<uint32_t>(MaxProtectionShare * allowed);
        _run.mediaShare = 0.45;
    }
}

OptimizedSender::SentRates SendOptimizer::UpdateProtection(const Protection& protection) {
    if (!_sender)
        return {};
    const auto sent = _sender->setProtection(protection);
    CodingTrace{_traceId}(
        TracePerformance,
        "MMEPERFORM_TEST:  sendFecBitrate: %d, sendNackBitrate: %d, sendBitrate: %d, sendFrameRate: %d", sent.fec,
        sent.nack, static_cast<int>(_run.sentBitrate), static_cast<int>(_run.sentFrameRate));

    const double overhead = double(sent.fec) + sent.nack;
    const double used = _run.sentBitrate + overhead;
    const double offered = _run.targetKbps * 1000.0 + overhead;
    const std::array ratio{static_cast<uint8_t>(used >= offered ? 255 : used * 255 / offered)};
    _sender->setApplicationData(SendRatioSubtype, ratio);
    return sent;
}

/// The codec's limits are for media and protection together.
uint32_t SendOptimizer::withinCodecLimits(double kbps) const {
    if (_run.maxBitrateKbps != 0)
        kbps = std::min(kbps, _run.maxBitrateKbps * _run.mediaShare);
    return static_cast<uint32_t>(std::max(kbps, _run.minBitrateKbps * _run.mediaShare));
}

void SendOptimizer::ApplyRates(EncodeSize level, uint32_t kbps) {
    ResetEncodeSize(level, ResizeIntervalMs);
    uint32_t frameRate = SelectFrameRate(kbps);
    if (_fixedRateMode) {
        _run.targetKbps = kbps;
        _run.dropper.setRate(kbps);
        _encoder.setRates(kbps, std::max(frameRate, 1u));
        return;
    }

    QpUpdate(frameRate);
    frameRate = std::max(frameRate, MinFrameRate);
    const uint64_t pixelRate = uint64_t{level.pixels()} * frameRate / 1000;
    const double useful = 3 * std::trunc(kbpsNeededFor(static_cast<double>(pixelRate)));
    _run.targetKbps = withinCodecLimits(std::min<double>(useful, kbps));
    _run.dropper.setRate(_run.targetKbps);
    _encoder.setRates(_run.targetKbps, frameRate);
    _encoder.setQpState(_qp.state());
    CodingTrace{_traceId}(TracePerformance, "MMEPERFORM_TEST:  finalKBitRate: %d", _run.targetKbps);
}

void SendOptimizer::QpUpdate(uint32_t frameRate) {
    const CodingTrace trace{_traceId};
    if (_run.codecType == SendCodecType::Vp8)
        return trace(TracePerformance, "MMEPERFORM_TEST:  sendMv: %d", _run.avgMv);
    if (!isCompressed(_run.codecType))
        return;

    trace(TracePerformance, "MMEPERFORM_TEST:  sendQp: %d", _run.avgQp);
    const QpEvaluation::Sample sample{_run.avgQp, static_cast<uint32_t>(_run.sentBitrate / 1000), _run.targetKbps};
    if (_run.codecType == SendCodecType::H264Svc)
        _qp.updateLayered(sample);
    else
        _qp.updateSingle(sample, frameRate);
}

void SendOptimizer::SetRequiredBr(SendCodecType type, float frameRate, EncodeSize size) {
    _run.requiredBrFrameRate = std::max(std::min(_run.maxFrameRate, frameRate), 10.f);
    RequiredBitrates& required = _run.required;
    if (isCompressed(type) || type == SendCodecType::None) {
        required = RequiredBitrates::of(size.pixels(), _run.requiredBrFrameRate);
        CodingTrace{_traceId}(
            TraceStateInfo,
            "SetRequiredBr framerate:%.f,_maxRequireBr:%.f,_enoughRequireBr:%.f,_minRequireBr:%.f,Rh:%.f",
            _run.requiredBrFrameRate, required.max, required.enough, required.min, double(size.pixels()));
    }

    if (_sender && required.enough > _announcedEnoughBr) {
        std::array<uint8_t, 4> bps{};
        rtc::storeBigEndian(bps.data(), static_cast<uint32_t>(required.enough * 1000));
        _sender->sendRtcpApp(EnoughRateSubtype, EnoughRateName, bps);
        _announcedEnoughBr = required.enough;
    }
}

uint32_t SendOptimizer::OnReceivedTmmbr(uint32_t kbps) {
    if (!_fixedRateMode && _sender)
        _sender->useFixedRate();
    _fixedRateMode = true;
    _modes.forceSave();
    EnableBrSaveMode(false);

    const uint32_t rate = std::max(kbps, MinFixedKbps);
    _run.level = GetTargetLevel(rate);
    _run.targetKbps = rate;
    _run.dropper.setRate(rate);
    CodingTrace{_traceId}(TracePerformance, "MMEPERFORM_TEST:  receivedTMMBR: %d", kbps);
    return std::max<uint32_t>(SelectFrameRate(rate), 1);
}

} // namespace qivmme
