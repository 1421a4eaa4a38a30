#pragma once

#include "rtc/src/clock/Clock.h"
#include "rtc/src/zos/MainQueue.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

namespace rtc {

/// A main queue that needs no toolkit: for tests, tools and the runtime's own threads. It belongs to the thread that
/// made it until another one calls run().
class PlainLoop final : public MainQueue {
public:
    void post(Work work) override;
    void postAt(std::chrono::nanoseconds time, Work work) override;
    bool isCurrent() const override;

    /// Runs until quit(), and sleeps while nothing is due.
    void run();
    /// From any thread: ends run() after the work in hand, or the next run() at once.
    void quit();

    /// Runs one piece of work; false when none is due.
    bool runOne();
    /// Runs all that is due, and all that this posts.
    void runDue();
    /// Lets `span` pass on the clock, halting at each timer on the way to run what is due then.
    void runFor(DrivenClock& clock, std::chrono::nanoseconds span);

    /// When the earliest timer is due; none when the loop would sleep for good.
    std::optional<std::chrono::nanoseconds> nextTimer() const;

private:
    Work takeDue();
    /// False when asked to quit.
    bool awaitWork();
    void wake();

    mutable std::mutex _mutex;
    std::condition_variable _changed;
    std::deque<Work> _ready;
    std::multimap<std::chrono::nanoseconds, Work> _timers;
    bool _quit = false;
    std::atomic<std::thread::id> _thread = std::this_thread::get_id();
    ClockObserver _clockObserver{[this] { wake(); }};
};

} // namespace rtc
