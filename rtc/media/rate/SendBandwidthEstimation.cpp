#include "rtc/media/rate/SendBandwidthEstimation.h"

#include "rtc/media/rate/RateTrace.h"

#include <algorithm>
#include <cmath>

namespace qivmme {
namespace {

constexpr uint32_t NoMaximum = 1'000'000'000;
/// A peer that reports this much or more has no estimate.
constexpr uint32_t UnlimitedEstimateKbps = 10'000;
constexpr int64_t WarmUpMs = 20'000;
constexpr uint16_t QueueingRttMs = 3000;
constexpr uint8_t AllLost = 255;

float power(float base, float exponent) {
    return static_cast<float>(std::pow(double{base}, double{exponent}));
}

uint32_t toRate(double bps) {
    return static_cast<uint32_t>(std::clamp<double>(bps, 0, UINT32_MAX));
}

/// The throughput equation of RFC 5348, for packets of 1000 bytes, b = 1 and a time-out of four round trips.
uint32_t tcpFriendlyRate(uint8_t loss, uint16_t rttMs) {
    const double rtt = rttMs / 1000.0;
    const double p = loss / 255.0;
    return toRate(8000 / (rtt * std::sqrt(2 * p / 3) + 12 * rtt * p * std::sqrt(3 * p / 8) * (1 + 32 * p * p)));
}

} // namespace

void SendBandwidthEstimation::SetSendBitrate(uint32_t startBps, uint16_t minKbps, uint16_t maxKbps) {
    const std::lock_guard lock(_mutex);
    _rate = startBps;
    _minRate = minKbps * 1000u;
    _maxRate = maxKbps == 0 ? NoMaximum : maxKbps * 1000u;
}

std::optional<SendBandwidthEstimation::Update> SendBandwidthEstimation::UpdateReceivedEstimate(uint32_t kbps,
                                                                                               int64_t nowMs) {
    std::unique_lock lock(_mutex);
    const auto level = kbps < UnlimitedEstimateKbps ? takeEstimate(kbps * 1000, nowMs) : std::nullopt;
    const auto update = lowerToEstimate();
    lock.unlock();

    if (level && _onLevel)
        _onLevel(*level);
    return update;
}

/// Gives the network level when it is time to tell it.
std::optional<int> SendBandwidthEstimation::takeEstimate(uint32_t bps, int64_t nowMs) {
    if (_receivedEstimate != 0 && _receivedEstimate < bps)
        _notYetRisen = false;
    _receivedEstimate = bps;

    if (_lastLevelTime && nowMs - *_lastLevelTime <= 1000)
        return std::nullopt;
    _lastLevelTime = nowMs;
    if (_notYetRisen)
        return bps > 0 ? 5 : 3;
    return networkLevel(bps);
}

std::optional<SendBandwidthEstimation::Update> SendBandwidthEstimation::lowerToEstimate() {
    if (_receivedEstimate == 0 || _rate <= _receivedEstimate)
        return std::nullopt;
    _rate = _receivedEstimate;
    return Update{liftedToMinimum(std::min(_rate, _maxRate)), _lastLoss, _lastRtt};
}

std::optional<SendBandwidthEstimation::Update> SendBandwidthEstimation::UpdateLossReport(uint32_t extendedHighestSeq,
                                                                                         uint32_t sentBps,
                                                                                         uint16_t rttMs, uint8_t loss,
                                                                                         int64_t nowMs) {
    const std::lock_guard lock(_mutex);
    _lastLoss = loss;
    _lastRtt = rttMs;
    if (_rate == 0 || rttMs == 0)
        return std::nullopt;

    loss = averageLoss(extendedHighestSeq, loss, nowMs);
    _lastExtendedHighestSeq = extendedHighestSeq;

    const uint32_t rate = ShapeRate(_averagedLoss, rttMs, sentBps, nowMs);
    if (rate == 0)
        return std::nullopt;
    _rate = rate;
    return Update{rate, loss, rttMs};
}

/// A report about a few packets says little, so reports are pooled until they cover enough. Gives the loss to pass on.
uint8_t SendBandwidthEstimation::averageLoss(uint32_t extendedHighestSeq, uint8_t loss, int64_t nowMs) {
    if (_lastExtendedHighestSeq == 0 || extendedHighestSeq < _lastExtendedHighestSeq ||
        (_lastReportAllLost && loss == AllLost))
        return loss;

    const int64_t expected = extendedHighestSeq - _lastExtendedHighestSeq;
    _lastReportAllLost = loss == AllLost;
    _accumulatedLostQ8 += loss * expected;
    _accumulatedExpected += expected;
    if (_accumulatedExpected >= 50 || (_accumulatedExpected >= 10 && nowMs - _lastAveragingTime >= 1000)) {
        _averagedLoss = static_cast<uint8_t>(_accumulatedLostQ8 / _accumulatedExpected);
        _accumulatedLostQ8 = _accumulatedExpected = 0;
        _lastAveragingTime = nowMs;
    }
    return _averagedLoss;
}

/// Every factor is raised to the time since the previous step, so the rate moves alike however often reports come.
uint32_t SendBandwidthEstimation::ShapeRate(uint8_t loss, uint16_t rttMs, uint32_t sentBps, int64_t nowMs) {
    const double threshold = std::trunc(0.005 * _smoothedLoss * _smoothedLoss - 0.35 * _smoothedLoss + 15);
    const int64_t stepMs = std::clamp<int64_t>(nowMs - _lastShapeTime, 10, 2000);
    const float seconds = static_cast<float>(stepMs) / 1000;
    _lastShapeTime = nowMs;

    const bool warmingUp = _shapingTime < WarmUpMs;
    if (warmingUp)
        _shapingTime += stepMs;
    const double kept = power(0.5f, seconds / (warmingUp ? 2 : 30));
    _smoothedLoss = _smoothedLoss * kept + loss * (1 - kept);

    const double current = _rate;
    const uint32_t byDelay = rttMs > QueueingRttMs
                                 ? toRate(double(sentBps) * std::max(power(1000.f / rttMs, seconds), 0.5f))
                                 : toRate(current * power(1.08f, seconds) + 2000);

    uint32_t byLoss = _rate;
    if (warmingUp || loss <= threshold + _smoothedLoss) {
        byLoss = toRate(current * power(1.1f, seconds) + 3000);
    } else if (current > (1 - _smoothedLoss / 255) * _receivedEstimate) {
        const auto delivered = static_cast<float>((256 - (loss - _smoothedLoss)) / 256);
        byLoss = toRate(current * std::max(power(delivered, seconds / 2), 0.5f));
    }

    uint32_t rate = byDelay != 0 ? std::min(byDelay, byLoss) : byLoss;
    if (loss > 0)
        rate = std::clamp(tcpFriendlyRate(loss, rttMs), rate, toRate(1.2 * rate));
    if (_receivedEstimate != 0)
        rate = std::min(rate, _receivedEstimate);
    return liftedToMinimum(std::min(rate, _maxRate));
}

uint32_t SendBandwidthEstimation::liftedToMinimum(uint32_t rate) const {
    if (rate >= _minRate)
        return rate;
    RtpTrace{_traceId}(
        TraceWarning,
        "The configured min bitrate (%u kbps) is greater than the estimated available bandwidth (%u kbps).\n",
        _minRate / 1000, rate / 1000);
    return _minRate;
}

std::optional<uint32_t> SendBandwidthEstimation::AvailableBandwidth() const {
    const std::lock_guard lock(_mutex);
    return _rate == 0 ? std::nullopt : std::optional(_rate / 1000);
}

std::optional<uint32_t> SendBandwidthEstimation::HalveRate() {
    const std::lock_guard lock(_mutex);
    if (_rate == 0)
        return std::nullopt;
    _rate = std::max(_rate / 2, _minRate);
    return _rate;
}

} // namespace qivmme
