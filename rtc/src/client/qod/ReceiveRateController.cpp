#include "rtc/src/client/qod/ReceiveRateController.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rtc::qod {
namespace {

/// Above this the estimate grows more slowly.
constexpr uint32_t RateCap = 684'000;

uint32_t levelOf(uint32_t bps, bool hasDecreased) {
    if (bps > 1'200'000)
        return 5;
    // An estimate that is still on its first way up doesn't mean a poor link.
    if (!hasDecreased)
        return bps < 600'000 ? 3 : 4;
    return 1 + (bps > 150'000) + (bps > 300'000) + (bps > 600'000);
}

/// 1 when decreases are rare, falling to 0 as they become frequent.
double damping(double decreaseShare) {
    const double magnitude = std::log10(std::max(decreaseShare * 10000, 1.0));
    return std::clamp(magnitude * -0.43459999561309814 + 1.4345999956130981, 0.0, 1.0);
}

void smooth(float& average, float value, float weight) {
    average = average == 0 ? value : (1 - weight) * average + weight * value;
}

} // namespace

void ReceiveRateController::input(LinkUse use, uint32_t incomingBps, Ms now) {
    if (!_initialized) {
        _maxIncomingBps = std::max(_maxIncomingBps, incomingBps);
        if (!_firstIncomingTime && incomingBps != 0)
            _firstIncomingTime = now;
        _initialized = use == LinkUse::Overusing || (_firstIncomingTime && now - *_firstIncomingTime > 1000);
        if (_initialized)
            _bps = _maxIncomingBps;
    }
    if (!_hasInput || _use != LinkUse::Overusing)
        _use = use;
    _incomingBps = incomingBps;
    _hasInput = true;
}

uint32_t ReceiveRateController::UpdateBandwidthEstimate(uint32_t rttMs, Ms now) {
    if (std::exchange(_hasInput, false)) {
        _bps = ChangeBitRate(rttMs, now);
        _lastChange = now;
    }
    if (!_lastLevelTime || now - *_lastLevelTime > 1000) {
        _lastLevelTime = now;
        _level = levelOf(_bps, _hasDecreased);
    }
    _bps = std::clamp(_bps, MinBps, MaxBps);
    return _bps;
}

uint32_t ReceiveRateController::ChangeBitRate(uint32_t rttMs, Ms now) {
    smooth(_slowRtt, rttMs, 0.1f);
    smooth(_fastRtt, rttMs, 0.25f);
    changeState();

    const bool decreasing = _state == State::Decrease;
    if (decreasing)
        _averageDecreaseBps = _averageDecreaseBps ? 0.03 * _incomingBps + 0.97 * _averageDecreaseBps : _incomingBps;
    _recentDecreases += (decreasing - _recentDecreases) / 1500;
    _longTermDecreases += (decreasing - _longTermDecreases) / 15000;

    if (_fastRtt > 3000)
        return std::min(_bps, _incomingBps) / 3;

    const uint32_t elapsed = _lastChange ? std::clamp<Ms>(now - *_lastChange, 20, 3000) : 1000;
    uint32_t next = 0;
    if (_state == State::Hold) {
        _maxHoldBps = std::max(_maxHoldBps, _incomingBps);
        next = _bps + elapsed / 10;
    } else {
        next = decreasing ? decreased() : increased(elapsed);
    }
    // An estimate far above what arrives would be a guess.
    return next > 1.5 * _incomingBps && next > RateCap / 3 ? _bps : next;
}

void ReceiveRateController::changeState() {
    if (_use == LinkUse::Overusing) {
        _state = State::Decrease;
    } else if (_use == LinkUse::Underusing || _state == State::Decrease) {
        _state = State::Hold;
    } else if (_state == State::Hold) {
        _state = State::Increase;
        enterRegion(Region::NearMax);
    }
}

uint32_t ReceiveRateController::decreased() {
    _hasDecreased = true;
    _maxHoldBps = std::min(_maxHoldBps, _incomingBps);
    if (_incomingBps < MinBps)
        return MinBps - 1000;

    uint32_t next = std::max(_decreaseFactor * _incomingBps - 5000, 0.f);
    if (next > _bps && _region != Region::MaxUnknown && _averageMaxKbps)
        next = _decreaseFactor * *_averageMaxKbps * 1000 + 0.5f;
    next = std::max(std::min(next, _bps), MinBps);

    const float kbps = _incomingBps / 1000.f;
    const bool isNewLimit = !_averageMaxKbps || kbps < *_averageMaxKbps - 3 * maxDeviationKbps();
    const float average = isNewLimit ? kbps : 0.95f * *_averageMaxKbps + 0.05f * kbps;
    _averageMaxKbps = average;
    const float variance = (average - kbps) * (average - kbps) / std::max(average, 1.f);
    _maxVariance = std::clamp(0.95f * _maxVariance + 0.05f * variance, 0.4f, 2.5f);
    return next;
}

uint32_t ReceiveRateController::increased(uint32_t elapsed) {
    if (_averageMaxKbps) {
        const float excess = _incomingBps / 1000.f - *_averageMaxKbps;
        if (excess > 3 * maxDeviationKbps()) {
            enterRegion(Region::MaxUnknown);
            _averageMaxKbps.reset();
        } else if (excess > 2.5f * maxDeviationKbps()) {
            enterRegion(Region::AboveMax);
        }
    }
    const uint32_t scaled = _bps * std::min(RateIncreaseFactor(elapsed), 1.05);
    uint32_t next = std::min(_bps + 30 * elapsed, scaled + std::min(3 * elapsed, 3000u));
    // What arrived while the queue was draining shows what the link can carry.
    if (const float drained = _decreaseFactor * std::exchange(_maxHoldBps, 0); drained > next) {
        next = drained;
        _averageMaxKbps = next / 1000.f;
        enterRegion(Region::NearMax);
    }
    return next;
}

double ReceiveRateController::RateIncreaseFactor(uint32_t elapsed) const {
    const double perSecond = 1.05 + 0.06 * (_slowRtt - _fastRtt) / 1000 + 0.021 / std::sqrt(_fastRtt + 2);
    double growth = std::min(std::pow(std::max(perSecond, 0.0), (elapsed + 0.5) / 1000), 1.5) - 1;
    if (_region == Region::MaxUnknown)
        return 1 + growth;
    if (_region == Region::NearMax)
        growth /= 5;
    if (_averageDecreaseBps != 0 && _bps > 0.8 * _averageDecreaseBps)
        growth *= damping(_recentDecreases);
    if ((_averageDecreaseBps != 0 && _averageDecreaseBps < _bps) || _bps > RateCap)
        growth *= damping(_longTermDecreases);
    return 1 + growth;
}

float ReceiveRateController::maxDeviationKbps() const {
    return std::sqrt(_maxVariance * _averageMaxKbps.value_or(0));
}

void ReceiveRateController::enterRegion(Region region) {
    _region = region;
    _decreaseFactor = region == Region::NearMax ? 0.9f : 0.85f;
}

} // namespace rtc::qod
