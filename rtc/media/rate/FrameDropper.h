#pragma once

#include <cstddef>
#include <cstdint>

namespace qivmme {

/// Keeps an encoder that overshoots within its bit rate by skipping frames: a leaky bucket that encoded frames fill and
/// the target rate drains. It is given the time and has no lock.
class FrameDropper {
public:
    void setRate(uint32_t kbps);
    void addFrame(size_t bytes, bool keyFrame);

    /// Ask once for every frame that might be encoded.
    bool shouldDrop(int64_t nowMs);
    /// What is left of `incomingFrameRate` at the present share of drops.
    float actualFrameRate(float incomingFrameRate) const { return incomingFrameRate * (1 - _dropShare); }

private:
    /// A rate of 1 kbit/s is 1 bit a millisecond.
    double bitsIn(double ms) const { return _kbps * ms; }

    uint32_t _kbps = 0;
    double _bits = 0;
    int64_t _drainedAtMs = 0;
    float _dropShare = 0;
};

} // namespace qivmme
