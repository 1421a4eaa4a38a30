#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>

namespace rtc {

/// Measures bytes, packets or frames per second over a sliding window. It is given the time, has no lock and doesn't
/// allocate. The window slides in steps of a twentieth of its length.
class RateWindow {
public:
    using Time = std::chrono::nanoseconds;

    explicit RateWindow(Time length = std::chrono::seconds(1)) : _step(length / Steps) {}

    void add(int64_t amount, Time now);
    /// What was added within the window.
    int64_t sum(Time now) const;
    /// Until the window has filled, this is measured over the time since the first `add`.
    double perSecond(Time now) const;

private:
    static constexpr int Steps = 20;

    struct Bucket {
        int64_t step = 0;
        int64_t amount = 0;
    };

    Time _step;
    std::optional<Time> _start;
    /// A whole window, and the step that is under way.
    std::array<Bucket, Steps + 1> _buckets;
};

} // namespace rtc
