#include "rtc/src/client/qod/DelayDetector.h"

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <cmath>

namespace rtc::qod {
namespace {

constexpr double SlopeProcessNoise = 1e-14;
constexpr double OffsetProcessNoise = 0.01;
constexpr double OveruseTimeMs = 90;

} // namespace

void DelayDetector::update(const QodHeaderInfo& header, Ms arrival) {
    if (_previous) {
        _deltaCount = std::min(_deltaCount + 1, 1000);
        if (_deltaCount > 1) {
            const Ms arrivalInterval = arrival - _previous->arrival;
            const double sendInterval = wrappingDistance(header.sendTime, _previous->sendTime);
            filter(arrivalInterval - sendInterval, 1.0 * header.payloadLength - _previous->size,
                   std::min<Ms>(arrivalInterval, 30));
            detect(sendInterval);
        }
    }
    _previous = {header.payloadLength, arrival, header.sendTime};
}

void DelayDetector::filter(double delayChange, double sizeChange, Ms elapsed) {
    auto& e = _covariance;
    e[0][0] += elapsed * SlopeProcessNoise;
    e[1][1] += elapsed * OffsetProcessNoise;
    // When the delay turns against the verdict, the filter is made to follow it faster.
    if ((_state == LinkUse::Overusing && _offset < _previousOffset) ||
        (_state == LinkUse::Underusing && _offset > _previousOffset))
        e[1][1] += 10 * OffsetProcessNoise * elapsed;

    const double eh[2] = {e[0][0] * sizeChange + e[0][1], e[1][0] * sizeChange + e[1][1]};
    const double residual = delayChange - _slope * sizeChange - _offset;
    if (std::min(_deltaCount, 10) * std::abs(_offset) < _threshold)
        updateNoise(residual, elapsed);

    const double denominator = _noiseVariance + sizeChange * eh[0] + eh[1];
    const double gain[2] = {eh[0] / denominator, eh[1] / denominator};
    for (int column = 0; column < 2; ++column) {
        const double upper = e[0][column], lower = e[1][column];
        e[0][column] = upper * (1 - gain[0] * sizeChange) - lower * gain[0];
        e[1][column] = lower * (1 - gain[1]) - upper * gain[1] * sizeChange;
    }
    _slope = std::max(_slope + gain[0] * residual, 1e-7);
    _previousOffset = _offset;
    _offset += gain[1] * residual;
}

void DelayDetector::updateNoise(double residual, Ms elapsed) {
    const double limit = 3 * std::sqrt(_noiseVariance);
    const double noise = std::abs(residual) < limit ? residual : limit;
    const auto follow = [&](double& average, double weight) {
        average = weight * average + (1 - weight) * noise;
        return weight * _noiseVariance + (1 - weight) * (average - noise) * (average - noise);
    };
    const double fast = follow(_fastAverageNoise, 0.98);
    const double slow = follow(_averageNoise, std::pow(_deltaCount <= 300 ? 0.99 : 0.9995, std::min<Ms>(elapsed, 2)));
    _noiseVariance = std::max(fast < 300 * slow ? fast : slow, 1e-7);
}

void DelayDetector::detect(double sendInterval) {
    const double trend = std::min(_deltaCount, 25) * _offset;
    if (trend <= _threshold) {
        _state = trend < -_threshold ? LinkUse::Underusing : LinkUse::Normal;
        _timeOverusing.reset();
        _overuseCount = 0;
        return;
    }
    _timeOverusing = _timeOverusing ? *_timeOverusing + sendInterval : sendInterval / 2;
    _overuseCount = std::min(_overuseCount + 1, 2);
    if (_overuseCount == 2 && *_timeOverusing > OveruseTimeMs && _offset >= _previousOffset) {
        _state = LinkUse::Overusing;
        _timeOverusing = 0;
        _overuseCount = 0;
    }
}

} // namespace rtc::qod
