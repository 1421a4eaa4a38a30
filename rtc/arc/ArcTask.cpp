#include "rtc/arc/ArcTask.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcSlot.h"
#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/Slots.h"

using namespace rtc::arc;

namespace {

constexpr size_t QueueSize = 5000;

void destroyModule(ZOS_TASK_ID) {
    if (const auto module = findModule()) {
        Zos_SysEnvDetach(ARC_SLOT);
        module->destroy();
    }
}

} // namespace

int Arc_TaskStart() {
    const auto module = Zos_SysEnvAttach<Module>(ARC_SLOT);
    if (!module) {
        Zos_LogDebug("task not born or borned.");
        return Zos_Result(findModule() != nullptr);
    }
    arcLog.info("init ok.");

    ZOS_TASK_ID task = ZOS_TASK_NONE;
    if (Zos_ModTaskStart({.name = "ARC", .queueSize = QueueSize, .ownThread = true, .exit = destroyModule}, task) !=
        ZOS_OK) {
        arcLog.error("MgrStart start manager module.");
        arcLog.error("start manager failed.");
        destroyModule(task);
        return ZOS_FAILED;
    }
    module->task = task;
    arcLog.info("arc task run.");
    arcLog.info("task start ok.");
    return ZOS_OK;
}

void Arc_TaskStop() {
    if (const auto module = findModule())
        Zos_ModTaskStop(module->task);
}
