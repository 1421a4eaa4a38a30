#pragma once

#include <cstdint>

namespace rtc::qod {

/// The mean of all values so far, rounded after each.
class RunningAverage {
public:
    void add(uint32_t value) {
        _mean = static_cast<uint32_t>((value + 1.0 * _count * _mean) / (_count + 1.0) + 0.5);
        ++_count;
    }
    uint32_t value() const { return _mean; }

private:
    uint32_t _count = 0;
    uint32_t _mean = 0;
};

} // namespace rtc::qod
