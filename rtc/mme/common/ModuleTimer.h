#pragma once

#include "rtc/mme/common/ModuleTask.h"
#include "rtc/src/zos/OwnedTimer.h"

namespace rtc {

/// A timer for something that lives under a media module's lock. Its work runs on the module's task with that lock
/// held, and never after a stop, a new start or the destructor, even if the expiry was already waiting for the lock.
/// So the work may capture the timer's owner, and may also destroy it.
class ModuleTimer {
public:
    bool startOnce(const ModuleTask& task, std::chrono::milliseconds delay, ModuleTask::Work work);
    bool startPeriodic(const ModuleTask& task, std::chrono::milliseconds period, ModuleTask::Work work);
    void stop();
    bool isRunning() const { return _timer.isRunning(); }

private:
    OwnedTimer::Procedure arm(const ModuleTask& task, ModuleTask::Work work);

    std::shared_ptr<ModuleTask::Work> _work;
    OwnedTimer _timer;
};

} // namespace rtc
