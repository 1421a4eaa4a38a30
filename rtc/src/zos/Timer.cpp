#include "rtc/src/zos/Timer.h"

#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/Runtime.h"

using rtc::Runtime;
using rtc::TimerTable;

namespace {

constexpr uint32_t TickMs = 10;

int create(const char* caller, ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, TimerTable::Action action, ZOS_TIMER_ID& id) {
    const auto runtime = Runtime::current();
    id = runtime ? runtime->timers.create(owner, mode, std::move(action)) : ZOS_TIMER_NONE;
    if (id == ZOS_TIMER_NONE)
        Zos_LogError("%s create timer node.", caller);
    return Zos_Result(id != ZOS_TIMER_NONE);
}

int start(const char* caller, ZOS_TIMER_ID id, uint32_t milliseconds, std::optional<TimerTable::Action> action) {
    if (milliseconds == 0) {
        Zos_LogError("%s timer length is 0.", caller);
        return ZOS_FAILED;
    }
    if (milliseconds < TickMs)
        Zos_LogWarn("%s time len(%ums) too short.", caller, milliseconds);
    const std::chrono::milliseconds length((int64_t{milliseconds} + TickMs - 1) / TickMs * TickMs);
    const auto runtime = Runtime::current();
    return Zos_Result(runtime && runtime->timers.start(id, length, std::move(action)));
}

} // namespace

int Zos_TimerCreate(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, ZOS_TIMER_ID& id) {
    return create("TimerCreate", owner, mode, {}, id);
}

int Zos_TimerCreateX(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, uint32_t type, uint64_t parameter,
                     ZOS_TIMER_PROC procedure, ZOS_TIMER_ID& id) {
    return create("TimerCreateX", owner, mode, {type, parameter, std::move(procedure)}, id);
}

int Zos_TimerStart(ZOS_TIMER_ID id, uint32_t type, uint32_t milliseconds, uint64_t parameter,
                   ZOS_TIMER_PROC procedure) {
    return start("TimerStart", id, milliseconds, TimerTable::Action{type, parameter, std::move(procedure)});
}

int Zos_TimerStartX(ZOS_TIMER_ID id, uint32_t milliseconds) {
    return start("TimerStartX", id, milliseconds, std::nullopt);
}

int Zos_TimerStop(ZOS_TIMER_ID id) {
    const auto runtime = Runtime::current();
    return Zos_Result(runtime && runtime->timers.stop(id));
}

int Zos_TimerDelete(ZOS_TIMER_ID id) {
    const auto runtime = Runtime::current();
    return Zos_Result(runtime && runtime->timers.remove(id));
}

bool Zos_TimerIsRun(ZOS_TIMER_ID id) {
    const auto runtime = Runtime::current();
    return runtime && runtime->timers.isRunning(id);
}
