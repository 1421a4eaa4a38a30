#pragma once

#include "rtc/src/zos/Task.h"

// Timers count in ticks of 10 ms: a length is rounded up to whole ticks. On expiry a timer's procedure runs on the
// timer task; without one its owner gets a message from ZOS_TASK_TIMER that has the timer's type and carries a
// ZOS_TIMEOUT, unless the one before still waits in its queue. Any thread may call these functions; all of them fail
// while the runtime is stopped. New code takes an OwnedTimer, which can't be forgotten.

using ZOS_TIMER_ID = uint32_t;

inline constexpr ZOS_TIMER_ID ZOS_TIMER_NONE = -1;

enum ZOS_TIMER_MODE : uint32_t {
    ZOS_TIMER_PERIODIC = 1,    ///< starts itself again; periods that were missed are not made up for
    ZOS_TIMER_ONCE = 2,        ///< is idle after it has fired
    ZOS_TIMER_ONCE_DELETE = 4, ///< is deleted when it fires
};

struct ZOS_TIMEOUT {
    ZOS_TIMER_ID id = ZOS_TIMER_NONE;
    uint32_t type = 0;
    uint64_t parameter = 0;

    bool operator==(const ZOS_TIMEOUT&) const = default;
};

using ZOS_TIMER_PROC = std::function<void(const ZOS_TIMEOUT&)>;

/// Makes an idle timer; `id` is ZOS_TIMER_NONE on failure. The owner matters only to a timer without a procedure.
int Zos_TimerCreate(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, ZOS_TIMER_ID& id);
int Zos_TimerCreateX(ZOS_TASK_ID owner, ZOS_TIMER_MODE mode, uint32_t type, uint64_t parameter,
                     ZOS_TIMER_PROC procedure, ZOS_TIMER_ID& id);

/// Starts an idle timer. A length of 0 is refused.
int Zos_TimerStart(ZOS_TIMER_ID id, uint32_t type, uint32_t milliseconds, uint64_t parameter,
                   ZOS_TIMER_PROC procedure = {});
/// The same, with the type, parameter and procedure that the timer has.
int Zos_TimerStartX(ZOS_TIMER_ID id, uint32_t milliseconds);

/// Both also withdraw a timeout message that still waits in the owner's queue, unless the timer deleted itself in
/// firing. They don't wait for a procedure that has begun on another thread. Stopping an idle timer is harmless.
int Zos_TimerStop(ZOS_TIMER_ID id);
int Zos_TimerDelete(ZOS_TIMER_ID id);

bool Zos_TimerIsRun(ZOS_TIMER_ID id);
