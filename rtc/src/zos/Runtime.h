#pragma once

#include "rtc/src/zos/EventHub.h"
#include "rtc/src/zos/LoopThread.h"
#include "rtc/src/zos/TaskTable.h"
#include "rtc/src/zos/TimerTable.h"

#include <memory>

namespace rtc {

/// All that exists between Zos_SysInit and Zos_SysDestroy; the flat functions find it here.
class Runtime {
    std::unique_ptr<LoopThread> _ownMainThread;

public:
    /// Null while the runtime is stopped.
    static std::shared_ptr<Runtime> current();

    Runtime(const std::shared_ptr<MainQueue>& mainQueue, bool timerActive);
    /// Ends every thread. A call that is under way elsewhere may keep the rest for a moment longer.
    void stop();

    TaskTable tasks;
    TimerTable timers;
    EventHub events;
};

} // namespace rtc
