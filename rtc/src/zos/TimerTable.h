#pragma once

#include "rtc/src/zos/TaskTable.h"
#include "rtc/src/zos/Timer.h"

#include <set>

namespace rtc {

/// The timers. Nothing ticks: the timer task is woken when the earliest one is due.
class TimerTable {
public:
    using Time = std::chrono::nanoseconds;

    struct Action {
        uint32_t type = 0;
        uint64_t parameter = 0;
        ZOS_TIMER_PROC procedure;
    };

    explicit TimerTable(const TaskTable& tasks) : _tasks(tasks) {}

    ZOS_TIMER_ID create(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, Action action);
    /// Without an action the timer keeps the one it has.
    bool start(ZOS_TIMER_ID id, Time length, std::optional<Action> action);
    bool stop(ZOS_TIMER_ID id);
    bool remove(ZOS_TIMER_ID id);
    bool isRunning(ZOS_TIMER_ID id) const;

private:
    /// Shared with the timeout message that waits in the owner's queue; there is at most one.
    struct Delivery {
        std::atomic<bool> waiting = false;
        std::atomic<bool> withdrawn = false;
    };

    struct Timer {
        ZOS_TASK_ID owner;
        ZOS_TIMER_MODE mode;
        std::shared_ptr<const Action> action;
        std::shared_ptr<Delivery> delivery = std::make_shared<Delivery>();
        Time length{};
        std::optional<Time> due{};
    };

    using Deadline = std::pair<Time, ZOS_TIMER_ID>;

    void setDue(ZOS_TIMER_ID id, Timer& timer, std::optional<Time> due);
    void halt(ZOS_TIMER_ID id, Timer& timer);
    void arm();
    void onWake(Time wake);
    std::optional<std::pair<ZOS_TIMER_ID, Timer>> takeExpired(Time now);
    void fire(ZOS_TIMER_ID id, const Timer& timer);

    const TaskTable& _tasks;
    mutable std::mutex _mutex;
    ZOS_OMAP<Timer> _timers;
    std::set<Deadline> _deadlines;
    /// The wake-ups that have been asked for; they can't be called off.
    std::set<Time> _wakes;
};

} // namespace rtc
