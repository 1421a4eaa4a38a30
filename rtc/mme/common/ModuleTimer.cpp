#include "rtc/mme/common/ModuleTimer.h"

namespace rtc {

bool ModuleTimer::startOnce(const ModuleTask& task, std::chrono::milliseconds delay, ModuleTask::Work work) {
    return _timer.startOnce(task.id(), delay, arm(task, std::move(work)));
}

bool ModuleTimer::startPeriodic(const ModuleTask& task, std::chrono::milliseconds period, ModuleTask::Work work) {
    return _timer.startPeriodic(task.id(), period, arm(task, std::move(work)));
}

void ModuleTimer::stop() {
    _timer.stop();
    _work.reset();
}

OwnedTimer::Procedure ModuleTimer::arm(const ModuleTask& task, ModuleTask::Work work) {
    _work = std::make_shared<ModuleTask::Work>(std::move(work));
    return task.locked([armed = std::weak_ptr(_work)] {
        if (const auto due = armed.lock())
            (*due)();
    });
}

} // namespace rtc
