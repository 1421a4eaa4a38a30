#pragma once

#include "rtc/media/devices/audio/WakeUp.h"
#include "rtc/src/clock/Clock.h"

#include <thread>

namespace qivmme::audio {

/// A thread that calls `tick` for every 10 ms of the stack's clock, until it is destroyed. After a delay it catches up,
/// by half a second at most. While nobody would notice a late tick, it wakes up only for ten at once.
class Ticker {
public:
    /// `wakeUp` must be signalled when `isIdle` may have become false. The first tick is then made at once.
    Ticker(std::function<void()> tick, std::function<bool()> isIdle, WakeUp& wakeUp);

private:
    void run(const std::stop_token& stop, std::chrono::nanoseconds start);

    const std::function<void()> _tick;
    const std::function<bool()> _isIdle;
    WakeUp& _wakeUp;
    rtc::ClockObserver _clockObserver;
    std::jthread _thread;
};

} // namespace qivmme::audio
