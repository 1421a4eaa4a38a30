#include "rtc/src/zos/Task.h"

#include "rtc/src/zos/Runtime.h"

namespace {

std::shared_ptr<rtc::TaskRunner> findTask(ZOS_TASK_ID id) {
    const auto runtime = rtc::Runtime::current();
    return runtime ? runtime->tasks.find(id) : nullptr;
}

} // namespace

int Zos_ModTaskStart(ZOS_TASK task, ZOS_TASK_ID& id) {
    const auto runtime = rtc::Runtime::current();
    if (runtime && runtime->tasks.start(std::move(task), id))
        return ZOS_OK;
    id = ZOS_TASK_NONE;
    return ZOS_FAILED;
}

int Zos_ModTaskStop(ZOS_TASK_ID id) {
    const auto runtime = rtc::Runtime::current();
    return Zos_Result(runtime && runtime->tasks.stop(id));
}

ZOS_TASK_LOCK Zos_ModTaskLock(ZOS_TASK_ID id) {
    const auto task = findTask(id);
    return ZOS_TASK_LOCK(task ? task->moduleMutex() : nullptr);
}

int Zos_ModPerform(ZOS_TASK_ID id, std::function<void()> procedure) {
    const auto task = findTask(id);
    return Zos_Result(task && procedure && task->post(std::move(procedure)));
}

int Zos_ModPerformX(ZOS_TASK_ID id, const std::function<void()>& procedure) {
    const auto task = findTask(id);
    return Zos_Result(task && procedure && task->call(procedure));
}

int Zos_MsgSendX(ZOS_TASK_ID sender, ZOS_TASK_ID receiver, uint32_t type, std::any data) {
    const auto task = findTask(receiver);
    if (!task || !task->definition().onMessage)
        return ZOS_FAILED;
    return Zos_Result(task->post([&definition = task->definition(), message = ZOS_MSG{sender, type, std::move(data)}] {
        definition.onMessage(message);
    }));
}
