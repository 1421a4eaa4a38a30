#pragma once

#include "rtc/src/Channel/Units.h"

#include <algorithm>

namespace Common::channel {

/// A time in ms that jumps above its samples and sinks back slowly: the retransmission time-out, the reorder spread.
class PeakTime {
public:
    PeakTime(int value, Ticks now) : _value(value), _measured(value), _decayTime(now) {}

    int value() const { return _value; }

    void set(int value, Ticks now) { *this = PeakTime(value, now); }

    void add(int sample, Ticks now) {
        constexpr Ticks DecayInterval = 60;
        for (; _value > sample && now - _decayTime >= DecayInterval; _decayTime += DecayInterval)
            _value = std::max(sample, _value - std::max(1, _value / 200));
        if (sample >= _value)
            set(_value + std::max({16, (sample - _value) / 2, sample / 8}), now);
        _measured = _value;
    }

    /// While there are no samples.
    void backOff(int limit, Ticks now) {
        _value = std::min(2 * _value, limit);
        _decayTime = now;
    }
    /// As it was at the last sample.
    void undoBackOff() { _value = _measured; }

private:
    int _value;
    int _measured;
    Ticks _decayTime;
};

} // namespace Common::channel
