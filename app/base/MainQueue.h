#pragma once

#include "app/base/Signal.h"

#include <QDateTime>

#include <chrono>

namespace mirovo {

using namespace std::chrono_literals;

/// The main thread's queue and the app's one clock. Only `post` without an owner may be called from other threads.
class MainQueue {
public:
    using Task = std::function<void()>;
    using Duration = std::chrono::milliseconds;

    static QDateTime now();
    /// What the timers go by: it has no date, and nobody can set it.
    static Duration steadyNow();

    /// Runs `task` in a later turn of the main loop, in the order of posting.
    static void post(Task task);
    static void post(Owner owner, Task task);

    static Disposable after(Duration delay, Task task);
    static void after(Owner owner, Duration delay, Task task) { owner.keep(after(delay, std::move(task))); }

    /// Runs `task` after each `period`, without drift. Turns that the main thread was too busy for are dropped.
    static Disposable every(Duration period, Task task);
    static void every(Owner owner, Duration period, Task task) { owner.keep(every(period, std::move(task))); }

    /// Sends 1, 2, 3 and so on, one after each `period`.
    static Signal<int> interval(Duration period);
    /// Sends `seconds` at once, one less after each second, and completes after 0.
    static Signal<int> countdown(int seconds);
};

/// While one exists, the app's clock stands still and timers fire only when it is advanced.
class TestClock {
public:
    explicit TestClock(const QDateTime& now = MainQueue::now());
    ~TestClock();
    TestClock(const TestClock&) = delete;
    TestClock& operator=(const TestClock&) = delete;

    /// Changes the date as a user of the device could; timers don't notice.
    void set(const QDateTime& now);
    /// Lets time pass: runs what is posted, and every timer that falls due, each at its own moment.
    void advance(MainQueue::Duration duration);
    /// Lets time pass as for a busy main thread: the timers fire late, at the next `advance`.
    void stall(MainQueue::Duration duration);
};

} // namespace mirovo
