#include "rtc/src/zos/TimerTable.h"

namespace rtc {

ZOS_TIMER_ID TimerTable::create(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, Action action) {
    const Timer timer{owner, mode, std::make_shared<const Action>(std::move(action))};
    const std::lock_guard lock(_mutex);
    return _timers.add(timer).value_or(ZOS_TIMER_NONE);
}

bool TimerTable::start(ZOS_TIMER_ID id, Time length, std::optional<Action> action) {
    auto swapped = action ? std::make_shared<const Action>(std::move(*action)) : nullptr;
    {
        const std::lock_guard lock(_mutex);
        Timer* timer = _timers.find(id);
        if (!timer || timer->due)
            return false;
        if (swapped)
            timer->action.swap(swapped);
        timer->length = length;
        setDue(id, *timer, monotonicTime() + length);
    }
    arm();
    return true;
}

bool TimerTable::stop(ZOS_TIMER_ID id) {
    const std::lock_guard lock(_mutex);
    Timer* timer = _timers.find(id);
    if (timer)
        halt(id, *timer);
    return timer != nullptr;
}

bool TimerTable::remove(ZOS_TIMER_ID id) {
    std::unique_lock lock(_mutex);
    auto timer = _timers.remove(id);
    if (timer)
        halt(id, *timer);
    // What the procedure holds may delete timers as it goes.
    lock.unlock();
    return timer.has_value();
}

bool TimerTable::isRunning(ZOS_TIMER_ID id) const {
    const std::lock_guard lock(_mutex);
    const Timer* timer = _timers.find(id);
    return timer && timer->due;
}

void TimerTable::setDue(ZOS_TIMER_ID id, Timer& timer, std::optional<Time> due) {
    if (timer.due)
        _deadlines.erase({*timer.due, id});
    timer.due = due;
    if (due)
        _deadlines.emplace(*due, id);
}

void TimerTable::halt(ZOS_TIMER_ID id, Timer& timer) {
    setDue(id, timer, std::nullopt);
    timer.delivery->withdrawn = true;
    timer.delivery = std::make_shared<Delivery>();
}

void TimerTable::arm() {
    std::unique_lock lock(_mutex);
    if (_deadlines.empty())
        return;
    const Time wake = _deadlines.begin()->first;
    if (!_wakes.empty() && *_wakes.begin() <= wake)
        return;
    _wakes.insert(wake);
    lock.unlock();
    if (const auto task = _tasks.find(ZOS_TASK_TIMER))
        task->postAt(wake, [this, wake] { onWake(wake); });
}

// One timer a turn, so a procedure can still stop another that is due at the same moment. Firing comes last: the
// procedure may stop the runtime, and this table with it.
void TimerTable::onWake(Time wake) {
    std::unique_lock lock(_mutex);
    _wakes.erase(wake);
    const auto expired = takeExpired(monotonicTime());
    lock.unlock();
    arm();
    if (expired)
        fire(expired->first, expired->second);
}

std::optional<std::pair<ZOS_TIMER_ID, TimerTable::Timer>> TimerTable::takeExpired(Time now) {
    if (_deadlines.empty() || _deadlines.begin()->first > now)
        return std::nullopt;
    const auto [due, id] = *_deadlines.begin();
    Timer& timer = *_timers.find(id);
    if (timer.mode == ZOS_TIMER_PERIODIC)
        setDue(id, timer, (due + timer.length > now ? due : now) + timer.length);
    else
        setDue(id, timer, std::nullopt);
    return std::pair(id, timer.mode == ZOS_TIMER_ONCE_DELETE ? *_timers.remove(id) : timer);
}

void TimerTable::fire(ZOS_TIMER_ID id, const Timer& timer) {
    const ZOS_TIMEOUT timeout{id, timer.action->type, timer.action->parameter};
    if (timer.action->procedure) {
        timer.action->procedure(timeout);
        return;
    }
    const auto owner = _tasks.find(timer.owner);
    if (!owner || !owner->definition().onMessage || timer.delivery->waiting.exchange(true))
        return;
    // Nobody could send a timeout again, so a full queue doesn't refuse it.
    owner->post(
        [&definition = owner->definition(), timeout, delivery = timer.delivery] {
            delivery->waiting = false;
            if (!delivery->withdrawn)
                definition.onMessage({ZOS_TASK_TIMER, timeout.type, timeout});
        },
        TaskRunner::Limit::Ignore);
}

} // namespace rtc
