#include "rtc/sessions/msf/Msf.h"

#include "rtc/mvc/MvcModule.h"
#include "rtc/mvd/MvdModule.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/zos/Slots.h"

#include <map>

using rtc::msfLog;

namespace {

constexpr uint32_t Slot = 96;
constexpr size_t QueueSize = 5000;
constexpr uint32_t UnwantedVideoEvents = 0x2F820;

struct Framework {
    ZOS_TASK_ID task = ZOS_TASK_NONE;
    /// Ids rise, so this is the order of their starts.
    std::map<MSF_COMP_ID, MSF_COMP> components;
    MSF_COMP_ID lastId = 0;
};

std::shared_ptr<Framework> locate() {
    return Zos_SysEnvLocate<Framework>(Slot);
}

/// On an engine's task.
template <class Event>
void takeIn(const char* callback, ZOS_EVNT<Event> name, const Event& event, ZOS_TASK_ID sender, ZOS_TASK_ID task) {
    Zos_ModPubEvnt(name, event);
    if (Zos_MsgSendX(sender, task, 0, event) == ZOS_OK)
        msfLog.info("%s send event.", callback);
    else
        msfLog.error("%s send message.", callback);
}

int listenToEngines(ZOS_TASK_ID task) {
    Mvc_EvntSetCallback([task, sender = Mvc_GetTaskId()](const MvcEvnt& event) {
        takeIn("CompMvcCb", kMsfMvcEvntNotifcaiton, event, sender, task);
    });
    Mvd_EvntSetCallback([task, sender = Mvd_GetTaskId()](const MvdEvnt& event) {
        takeIn("CompMvdCb", kMsfMvdEvntNotifcaiton, event, sender, task);
    });
    Mvd_EvntRegister(UnwantedVideoEvents, false);
    return ZOS_OK;
}

void offerToComponents(const ZOS_MSG& message) {
    // A copy, since a component may stop itself or another.
    for (const auto components = locate()->components; const auto& [id, component] : components) {
        if (component.onEvent && component.onEvent(message) == ZOS_OK)
            return msfLog.debug("comp<%s> proc evnt.", component.name.c_str());
    }
    msfLog.debug("task<%d> evnt not proc .", int(message.sender));
}

void end(ZOS_TASK_ID) {
    Mvc_EvntSetCallback({});
    Mvd_EvntSetCallback({});
    for (const auto framework = locate(); !framework->components.empty();)
        Msf_CompStop(framework->components.begin()->first);
    Zos_SysEnvDetach(Slot);
}

} // namespace

int Msf_TaskStart() {
    const auto framework = Zos_SysEnvAttach<Framework>(Slot);
    if (!framework)
        return ZOS_OK;
    const ZOS_TASK task{
        .name = "MSF", .queueSize = QueueSize, .init = listenToEngines, .exit = end, .onMessage = offerToComponents};
    if (Zos_ModTaskStart(task, framework->task) != ZOS_OK) {
        Zos_SysEnvDetach(Slot);
        return ZOS_FAILED;
    }
    msfLog.info("start ok.");
    return ZOS_OK;
}

int Msf_TaskStop() {
    const auto framework = locate();
    return framework ? Zos_ModTaskStop(framework->task) : ZOS_FAILED;
}

ZOS_TASK_ID Msf_GetTaskId() {
    const auto framework = locate();
    return framework ? framework->task : ZOS_TASK_NONE;
}

int Msf_CompStart(MSF_COMP component, MSF_COMP_ID& id) {
    id = 0;
    const auto framework = locate();
    if (!framework)
        return ZOS_FAILED;
    for (const auto& [knownId, known] : framework->components) {
        if (!component.name.empty() && known.name == component.name) {
            msfLog.debug("CompStart exist comp<%s>.", known.name.c_str());
            id = knownId;
            return ZOS_OK;
        }
    }
    if (component.init && component.init() != ZOS_OK)
        return msfLog.failure("CompStart init failed.");
    id = ++framework->lastId;
    msfLog.info("comp<%s:%X> start ok.", component.name.c_str(), id);
    framework->components.emplace(id, std::move(component));
    return ZOS_OK;
}

int Msf_CompStop(MSF_COMP_ID id) {
    const auto framework = locate();
    if (!framework)
        return ZOS_FAILED;
    if (const auto entry = framework->components.extract(id)) {
        msfLog.info("comp<%s:%X> stop ok.", entry.mapped().name.c_str(), id);
        if (entry.mapped().stop)
            entry.mapped().stop();
    }
    return ZOS_OK;
}
