#include "rtc/src/zos/OwnedTimer.h"

#include "rtc/src/zos/Runtime.h"

#include <algorithm>
#include <atomic>

namespace rtc {

/// One start of the timer, shared with the expiry that is on its way to the task.
struct OwnedTimer::Run {
    ZOS_TASK_ID task;
    bool periodic;
    Procedure procedure;
    /// A runtime that is started later gives the same ids to other timers.
    std::weak_ptr<Runtime> runtime;
    ZOS_TIMER_ID id = ZOS_TIMER_NONE;
    std::atomic<bool> active = true;
    std::atomic<bool> waiting = false;

    void fire() {
        waiting = false;
        if (periodic ? active.load() : active.exchange(false))
            procedure();
    }
};

OwnedTimer::OwnedTimer(OwnedTimer&& other) noexcept = default;

bool OwnedTimer::startOnce(ZOS_TASK_ID task, std::chrono::milliseconds delay, Procedure procedure) {
    return start(task, ZOS_TIMER_ONCE, delay, std::move(procedure));
}

bool OwnedTimer::startPeriodic(ZOS_TASK_ID task, std::chrono::milliseconds period, Procedure procedure) {
    return start(task, ZOS_TIMER_PERIODIC, period, std::move(procedure));
}

bool OwnedTimer::start(ZOS_TASK_ID task, ZOS_TIMER_MODE mode, std::chrono::milliseconds length, Procedure procedure) {
    stop();
    _run.reset(new Run{task, mode == ZOS_TIMER_PERIODIC, std::move(procedure), Runtime::current()});
    const auto onExpiry = [run = _run](const ZOS_TIMEOUT&) {
        if (run->task == ZOS_TASK_TIMER)
            run->fire();
        else if (!run->waiting.exchange(true) && Zos_ModPerform(run->task, [run] { run->fire(); }) != ZOS_OK)
            run->waiting = false;
    };
    const auto milliseconds = static_cast<uint32_t>(std::clamp<int64_t>(length.count(), 10, UINT32_MAX));
    if (Zos_TimerCreateX(task, mode, 0, 0, onExpiry, _run->id) == ZOS_OK &&
        Zos_TimerStartX(_run->id, milliseconds) == ZOS_OK)
        return true;
    stop();
    return false;
}

void OwnedTimer::stop() {
    const auto run = std::move(_run);
    if (!run)
        return;
    run->active = false;
    if (const auto runtime = run->runtime.lock())
        runtime->timers.remove(run->id);
}

bool OwnedTimer::isRunning() const {
    return _run && _run->active;
}

} // namespace rtc
