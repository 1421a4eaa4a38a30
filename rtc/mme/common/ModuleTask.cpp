#include "rtc/mme/common/ModuleTask.h"

namespace rtc {

void ModuleTask::post(Work work) const {
    Zos_ModPerform(id(), locked(std::move(work)));
}

ModuleTask::Work ModuleTask::locked(Work work) const {
    return [run = _run, work = std::move(work)] {
        const std::lock_guard lock(run->mutex);
        // Held until the work is done, as a listener may stop the module in the middle of it.
        if (const auto engine = run->engine.lock())
            work();
    };
}

} // namespace rtc
