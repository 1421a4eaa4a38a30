#pragma once

#include "rtc/src/zos/Task.h"

#include <atomic>

namespace rtc {

/// The task of a media module, for one run from start to stop. Work that is given to it runs with the module's lock
/// held and the module's engine alive, or not at all; so it may capture the engine and its parts. Copies are the same
/// task, and any thread may use them.
class ModuleTask {
public:
    using Work = std::function<void()>;

    /// What a module shares with its task.
    struct Run {
        explicit Run(std::recursive_mutex& moduleMutex) : mutex(moduleMutex) {}

        std::recursive_mutex& mutex;
        std::atomic<ZOS_TASK_ID> id = ZOS_TASK_NONE;
        /// Under the mutex. Empty once the module is stopping.
        std::weak_ptr<void> engine;
    };

    explicit ModuleTask(std::shared_ptr<Run> run) : _run(std::move(run)) {}

    ZOS_TASK_ID id() const { return _run->id; }
    /// Queues the work. Takes no lock of the module, so an engine's callbacks may call it.
    void post(Work work) const;
    /// The work as a procedure that takes the lock and does nothing once the module has stopped.
    Work locked(Work work) const;

private:
    std::shared_ptr<Run> _run;
};

} // namespace rtc
