#pragma once

#include "rtc/src/clock/Clock.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace qivmme::audio {

/// A thread that calls `tick` for every 10 ms of the stack's clock, until it is destroyed. After a delay it catches up,
/// by half a second at most.
class Ticker {
public:
    explicit Ticker(std::function<void()> tick);

private:
    void run(const std::stop_token& stop, std::chrono::nanoseconds start);

    const std::function<void()> _tick;
    std::mutex _mutex;
    std::condition_variable_any _wakeUp;
    bool _clockSkipped = false;
    rtc::ClockObserver _clockObserver;
    std::jthread _thread;
};

} // namespace qivmme::audio
