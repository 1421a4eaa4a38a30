#include "rtc/media/rate/ReceiveBandwidthEstimator.h"

#include "rtc/media/rate/RateTrace.h"

#include <algorithm>
#include <cmath>

namespace qivmme {
namespace {

constexpr uint32_t HeaderBits = 40 * 8;
constexpr int64_t TickMs = 20;
constexpr int64_t MaxStateTicks = 50;
constexpr float OffsetThresholdMs = 75;

} // namespace

std::optional<ReceiveBandwidthEstimator::Estimate>
ReceiveBandwidthEstimator::UpdateOnPacket(int tTsDiff, const Reception& reception, int64_t nowMs) {
    const uint32_t incoming = reception.bitRate + HeaderBits * reception.packetRate;
    if (_warmupPackets > 0) {
        if (--_warmupPackets == 0)
            _estimate = incoming;
        return std::nullopt;
    }

    const uint32_t lossPercent = _losses.LossPercent();
    const int64_t silenceMs = _lastPacketTime ? nowMs - *_lastPacketTime : 0;
    const int64_t ticks = _lastPacketTime ? silenceMs / TickMs : MaxStateTicks;
    _lastPacketTime = nowMs;
    _holdOff = std::max<int64_t>(_holdOff - ticks, 0);

    const auto cut = cutForLatePacket(tTsDiff);
    trackUsage(tTsDiff, ticks);
    if (cut) {
        noteOveruse(incoming);
        _usageState = Usage::Overusing;
        _stateTicks = 0;
        _estimate = static_cast<uint32_t>(*cut * std::min(_estimate, incoming));
    } else if (_lastUpdateTime && nowMs - *_lastUpdateTime <= 1000) {
        return std::nullopt;
    } else {
        revise(incoming, lossPercent, reception.rttMs, silenceMs);
    }
    _lastUpdateTime = nowMs;

    _estimate = std::max(_estimate, incoming / 2);
    return Estimate{_estimate, static_cast<uint8_t>(std::min<uint64_t>(lossPercent * 256ull / 100, 255))};
}

std::optional<double> ReceiveBandwidthEstimator::cutForLatePacket(int tTsDiff) {
    if (_holdOff > 0 || tTsDiff <= 320)
        return std::nullopt;
    const bool veryLate = tTsDiff > 500;
    const double factor = veryLate ? 0.9 : 0.95;
    _holdOff = veryLate ? 80 : 60;
    RtpTrace{_traceId}(TraceWarning, "immediate set due to late packet (%dms), reduce bw factor %f",
                       veryLate ? 500 : 320, factor);
    return factor;
}

void ReceiveBandwidthEstimator::trackUsage(int tTsDiff, int64_t ticks) {
    const auto difference = static_cast<float>(std::clamp(tTsDiff, -10'000, 10'000));
    _jitterFilter = 0.01f * std::abs(difference) + 0.99f * _jitterFilter;
    _offsetFilter = difference + _offsetFilter / 1.02f;

    const float noise = 3.16f * _jitterFilter;
    Usage usage = Usage::Normal;
    if (_offsetFilter - noise > OffsetThresholdMs)
        usage = Usage::Overusing;
    else if (_offsetFilter + noise < -OffsetThresholdMs)
        usage = Usage::Underusing;
    _stateTicks = usage == _usageState ? std::min(_stateTicks + ticks, MaxStateTicks) : 0;
    _usageState = usage;
    RtpTrace{_traceId}(TraceStateInfo, "offset %f, jitter %f, state %d, tTsDiff %d", _offsetFilter, _jitterFilter,
                       static_cast<int>(usage), tTsDiff);
}

void ReceiveBandwidthEstimator::noteOveruse(uint32_t incoming) {
    _avgOveruseRate = _avgOveruseRate == 0 ? incoming : static_cast<uint32_t>(0.05 * incoming + 0.95 * _avgOveruseRate);
}

void ReceiveBandwidthEstimator::revise(uint32_t incoming, uint32_t lossPercent, uint16_t rttMs, int64_t silenceMs) {
    const RtpTrace trace{_traceId};
    const auto ticks = static_cast<double>(_stateTicks);
    if (silenceMs > 3000) {
        _usageState = Usage::Overusing;
        _estimate /= 2;
        trace(TraceWarning, "no incoming packet for 3 secs,reduce bw to %d", _estimate);
    } else if (_usageState == Usage::Overusing) {
        noteOveruse(incoming);
        _estimate = static_cast<uint32_t>(std::min(_estimate, incoming) * (1 - ticks / 500));
        trace(TraceWarning, "Overusing,reduce bw to %d, avg overuse bw %d", _estimate, _avgOveruseRate);
    } else if (lossPercent >= 16 && rttMs > 500) {
        _estimate = static_cast<uint32_t>(std::max(1 - lossPercent / 100.0, 0.0) * _estimate);
        trace(TraceWarning, "High loss and rtt,reduce bw to %d", _estimate);
    } else if (_usageState == Usage::Normal && _holdOff == 0) {
        // Near the rate at which the queue filled before, feel the way at half the pace.
        const double pace = _avgOveruseRate != 0 && _estimate >= 0.8 * _avgOveruseRate ? 0.5 : 1;
        const double candidate = std::trunc(_estimate * (1 + ticks * pace / 2000) + 500);
        if (candidate < 1.8 * incoming)
            _estimate = static_cast<uint32_t>(candidate);
        trace(TraceStateInfo, "Normal, increase bw to %d", _estimate);
    }
}

} // namespace qivmme
