#pragma once

#include "rtc/mme/common/ModuleCall.h"
#include "rtc/mme/common/ModuleTask.h"

#include <utility>

namespace rtc {

/// What the voice and the video component have in common: an engine that exists between start and stop, a task on the
/// main thread, and the recursive lock under which the flat functions and the task's work use the engine. A module
/// lives as long as the process, so that a call may race with a stop.
template <class Engine>
class MediaModule {
public:
    MediaModule(const ModuleLog& log, const char* taskName) : _log(log), _taskName(taskName) {}

    /// `create` gives the engine, or null. `started` runs before any other thread gets in, and may call the flat
    /// functions. Does nothing while the module runs, and fails while it is stopping.
    int start(const std::function<std::unique_ptr<Engine>(ModuleTask)>& create, const std::function<void()>& started) {
        const std::lock_guard lock(_mutex);
        if (_run)
            return Zos_Result(_engine != nullptr);
        // The old engine's end would take down what the new one has set up.
        if (!_stoppedEngine.expired())
            return ZOS_FAILED;

        const auto run = std::make_shared<ModuleTask::Run>(_mutex);
        const auto init = [&](ZOS_TASK_ID id) {
            run->id = id;
            _engine = create(ModuleTask(run));
            run->engine = _engine;
            if (!_engine)
                _log.debug("task init failed.");
            return Zos_Result(_engine != nullptr);
        };
        // The runtime may end the task first, and then gives its id to others.
        const auto exit = [this, run](ZOS_TASK_ID) { run->id = _taskId = ZOS_TASK_NONE; };
        ZOS_TASK_ID id = ZOS_TASK_NONE;
        if (Zos_ModTaskStart({.name = _taskName, .init = init, .exit = exit}, id) != ZOS_OK)
            return ZOS_FAILED;

        _run = run;
        _taskId = id;
        started();
        return ZOS_OK;
    }

    /// Refuses calls from now on, stops the task, and then destroys the engine, without the lock. When it is called
    /// from the task's own work, the engine goes at the end of that work, and until then a start fails.
    void stop() {
        std::unique_lock lock(_mutex);
        auto engine = std::exchange(_engine, nullptr);
        if (!engine)
            return;
        _run->engine.reset();
        _stoppedEngine = engine;
        lock.unlock();

        if (const ZOS_TASK_ID id = _taskId.exchange(ZOS_TASK_NONE); id != ZOS_TASK_NONE)
            Zos_ModTaskStop(id);
        engine.reset();

        lock.lock();
        _run.reset();
    }

    /// ZOS_TASK_NONE unless the module runs. Takes no lock.
    ZOS_TASK_ID taskId() const { return _taskId; }

    /// Begins a call of the flat function that calls this.
    ModuleCall<Engine> enter(const char* function = __builtin_FUNCTION(), const char* notRunning = NotRunningText) {
        return {_log, function, _mutex, _engine, notRunning};
    }

private:
    const ModuleLog& _log;
    const char* const _taskName;
    std::atomic<ZOS_TASK_ID> _taskId = ZOS_TASK_NONE;

    std::recursive_mutex _mutex;
    std::shared_ptr<Engine> _engine;
    std::weak_ptr<Engine> _stoppedEngine;
    /// From the start until the stop is complete.
    std::shared_ptr<ModuleTask::Run> _run;
};

} // namespace rtc
