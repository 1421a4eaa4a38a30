#include "rtc/src/zos/TaskTable.h"

#include "rtc/src/zos/Log.h"

#include <algorithm>
#include <vector>

namespace rtc {
namespace {

constexpr size_t LongestName = 8;

} // namespace

TaskTable::TaskTable(std::shared_ptr<MainQueue> mainQueue, bool timerActive) : _mainQueue(std::move(mainQueue)) {
    const auto addOwn = [this](ZOS_TASK_ID id, const char* name, bool ownThread) {
        const auto task = std::make_shared<TaskRunner>(
            ZOS_TASK{.name = name, .queueSize = SIZE_MAX, .ownThread = ownThread}, _mainQueue);
        task->open();
        _tasks.addAt(id, task);
    };
    addOwn(ZOS_TASK_MAIN, "ZOS_MAIN", false);
    addOwn(ZOS_TASK_TIMER, "ZOS_TMR", timerActive);
}

bool TaskTable::start(ZOS_TASK definition, ZOS_TASK_ID& id) {
    const std::string name = definition.name;
    std::shared_ptr<TaskRunner> task;
    try {
        task = std::make_shared<TaskRunner>(std::move(definition), _mainQueue);
    } catch (const std::system_error&) {
        Zos_LogError("module task<%s> create thread.", name.c_str());
        return false;
    }
    const auto added = add(task);
    if (!added) {
        Zos_LogError("module task<%s> refused.", name.c_str());
        return false;
    }
    id = *added;
    if (task->definition().init && task->definition().init(*added) != ZOS_OK) {
        Zos_LogError("module task<%s> init failed.", name.c_str());
        retire(*added);
        return false;
    }
    task->open();
    return true;
}

bool TaskTable::stop(ZOS_TASK_ID id) {
    const auto task = id >= ZOS_TASK_FIRST_MODULE ? retire(id) : nullptr;
    if (task && task->definition().exit)
        task->definition().exit(id);
    return task != nullptr;
}

void TaskTable::stopAll() {
    std::vector<ZOS_TASK_ID> ids;
    {
        const std::lock_guard lock(_mutex);
        _stopping = true;
        for (const auto& [id, task] : _tasks)
            ids.push_back(id);
    }
    std::for_each(ids.rbegin(), ids.rend(), [this](ZOS_TASK_ID id) { stop(id); });
    retire(ZOS_TASK_TIMER);
    retire(ZOS_TASK_MAIN);
}

std::shared_ptr<TaskRunner> TaskTable::find(ZOS_TASK_ID id) const {
    const std::lock_guard lock(_mutex);
    const auto* task = _tasks.find(id);
    return task ? *task : nullptr;
}

std::optional<ZOS_TASK_ID> TaskTable::add(const std::shared_ptr<TaskRunner>& task) {
    const std::string& name = task->definition().name;
    const std::lock_guard lock(_mutex);
    const bool taken = std::any_of(_tasks.begin(), _tasks.end(),
                                   [&](const auto& entry) { return entry.second->definition().name == name; });
    if (_stopping || taken || name.empty() || name.size() > LongestName)
        return std::nullopt;
    return _tasks.add(task);
}

std::shared_ptr<TaskRunner> TaskTable::retire(ZOS_TASK_ID id) {
    const auto task = find(id);
    // It stays in the table while it closes, so its last work can still take the task's lock.
    if (!task || !task->close())
        return nullptr;
    const std::lock_guard lock(_mutex);
    _tasks.remove(id);
    return task;
}

} // namespace rtc
