#pragma once

#include "rtc/src/clock/Clock.h"

#include <cstdint>

namespace rtc {

/// The stack's two clocks in whole milliseconds.
inline int64_t monotonicMs() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(monotonicTime()).count();
}
inline int64_t wallMs() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(wallTime()).count();
}

/// Counts the milliseconds since it was made or restarted, on the stack's monotonic clock.
class Stopwatch {
public:
    /// One that was started `ms` ago.
    static Stopwatch ago(int64_t ms) {
        Stopwatch watch;
        watch._startMs -= ms;
        return watch;
    }
    /// One that has run for an hour, so that any shorter wait is over at once.
    static Stopwatch due() { return ago(3'600'000); }

    void restart() { _startMs = monotonicMs(); }
    int64_t elapsed() const { return monotonicMs() - _startMs; }
    /// Restarts and gives true if at least `ms` have passed.
    bool restartAfter(int64_t ms) {
        const bool passed = elapsed() >= ms;
        if (passed)
            restart();
        return passed;
    }

private:
    int64_t _startMs = monotonicMs();
};

} // namespace rtc
