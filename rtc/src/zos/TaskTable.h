#pragma once

#include "rtc/src/zos/IdMap.h"
#include "rtc/src/zos/TaskRunner.h"

namespace rtc {

/// The tasks by id: the main task, the timer task and those of the modules.
class TaskTable {
public:
    TaskTable(std::shared_ptr<MainQueue> mainQueue, bool timerActive);

    bool start(ZOS_TASK definition, ZOS_TASK_ID& id);
    bool stop(ZOS_TASK_ID id);
    /// No task can be started afterwards.
    void stopAll();

    std::shared_ptr<TaskRunner> find(ZOS_TASK_ID id) const;

private:
    std::optional<ZOS_TASK_ID> add(const std::shared_ptr<TaskRunner>& task);
    /// Closes the task and takes it out; null when someone else has.
    std::shared_ptr<TaskRunner> retire(ZOS_TASK_ID id);

    const std::shared_ptr<MainQueue> _mainQueue;
    mutable std::mutex _mutex;
    ZOS_OMAP<std::shared_ptr<TaskRunner>> _tasks{ZOS_TASK_FIRST_MODULE};
    bool _stopping = false;
};

} // namespace rtc
