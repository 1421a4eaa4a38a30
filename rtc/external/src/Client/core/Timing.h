#pragma once

#include "Common/Time.h"

#include <algorithm>

namespace Client {

inline constexpr unsigned Hour = 3'600'000;

/// Counts the milliseconds since something happened.
class Stopwatch {
public:
    static Stopwatch ago(unsigned ms) {
        Stopwatch watch;
        watch._ticks -= ms;
        return watch;
    }
    /// One that has run for longer than any of the client's short waits.
    static Stopwatch due() { return ago(Hour); }

    void restart() { _ticks = Common::getCurTicks(); }
    unsigned elapsed() const { return Common::getCurTicks() - _ticks; }
    /// Starts again, if `ms` have passed.
    bool restartAfter(unsigned ms) {
        const bool passed = elapsed() >= ms;
        if (passed)
            restart();
        return passed;
    }

private:
    unsigned _ticks = Common::getCurTicks();
};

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
