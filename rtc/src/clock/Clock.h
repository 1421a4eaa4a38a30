#pragma once

#include <chrono>
#include <functional>

// The one clock of the real-time stack. Everything that measures or stamps time reads it, so a test that moves it
// moves all time-outs together.
namespace rtc {

/// For time-outs: never runs backwards, ignores changes of the date, and goes on counting while the device sleeps.
std::chrono::nanoseconds monotonicTime();

/// For stamps: the time since 1970-01-01 UTC.
std::chrono::nanoseconds wallTime();

/// Takes the clock over for as long as it lives; there is one at a time. Any thread may read the clock meanwhile.
class DrivenClock {
public:
    enum Mode {
        /// Time moves only by advance(). It begins at a full minute, so that a simulation goes the same way each time.
        Frozen,
        /// Time passes as usual, and advance() skips ahead: for tests with real threads and sockets.
        Running,
    };

    explicit DrivenClock(Mode mode = Frozen);
    /// The monotonic time runs on from where it stands; the wall time is the system's again.
    ~DrivenClock();
    DrivenClock(const DrivenClock&) = delete;
    DrivenClock& operator=(const DrivenClock&) = delete;

    /// Moves both times forward.
    void advance(std::chrono::nanoseconds span);
    /// Sets the date, as the user of a phone may; the monotonic time is not touched.
    void setWallTime(std::chrono::nanoseconds sinceEpoch);
};

/// Wakes a thread that sleeps until some time when a DrivenClock skips ahead. `onAdvance` runs on the advancing thread,
/// under a lock that all observers share, and never after the destructor; it should only signal.
class ClockObserver {
public:
    explicit ClockObserver(std::function<void()> onAdvance);
    ~ClockObserver();
    ClockObserver(const ClockObserver&) = delete;
    ClockObserver& operator=(const ClockObserver&) = delete;

private:
    const std::function<void()> _onAdvance;
};

} // namespace rtc
