#pragma once

#include "Common/Time.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <algorithm>

namespace Client {

inline constexpr unsigned Hour = 3'600'000;

using rtc::Stopwatch;

/// The wait between the attempts at something, which doubles with each.
struct Backoff {
    static constexpr unsigned Longest = 600'000;

    Stopwatch since;
    unsigned delay = 0;

    bool isDue() const { return since.elapsed() >= delay; }
    void countAttempt(unsigned firstDelay) {
        since.restart();
        delay = delay == 0 ? firstDelay : std::min(2 * delay, Longest);
    }
    void wait(unsigned ms) {
        since.restart();
        delay = ms;
    }
};

} // namespace Client
