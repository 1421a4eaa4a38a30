#include "rtc/sessions/rsd/Rsd.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/Dispatcher.h"
#include "rtc/src/zos/Slots.h"

using rtc::rsdLog;
using rtc::rsd::Dispatcher;

namespace {

constexpr uint32_t Slot = 144;

std::shared_ptr<Dispatcher> locate() {
    return Zos_SysEnvLocate<Dispatcher>(Slot);
}

int post(const RsdNtfn& notification, const char* key) {
    const auto dispatcher = locate();
    if (!dispatcher || !dispatcher->post(notification, key))
        return rsdLog.failure("EnbLeaveNtfn %s.", notification.name.c_str());
    return ZOS_OK;
}

} // namespace

int Rsd_Start(RSD_NTFN_CB runner) {
    if (Zos_SysEnvAttach(Slot, std::make_shared<Dispatcher>(std::move(runner))))
        rsdLog.info("rsd start ok.");
    return ZOS_OK;
}

int Rsd_Stop() {
    const auto dispatcher = locate();
    if (!dispatcher)
        return ZOS_FAILED;
    dispatcher->stop();
    Zos_SysEnvDetach(Slot);
    rsdLog.info("rsd stop ok.");
    return ZOS_OK;
}

std::weak_ptr<void> Rsd_Lifetime() {
    const auto dispatcher = locate();
    return dispatcher ? dispatcher->lifetime() : std::weak_ptr<void>();
}

int Rsd_EnbLeaveNtfn(std::string name, uintptr_t cookie, rtc::Json parameters) {
    return post({std::move(name), cookie, std::move(parameters)}, nullptr);
}

int Rsd_EnbLeaveNtfnM(const char* name, uintptr_t cookie, rtc::Json parameters) {
    return post({name, cookie, std::move(parameters)}, name);
}

RSD_SUBSCRIPTION Rsd_EnbRegNtfnCb(const char* name, RSD_NTFN_CB callback) {
    const auto dispatcher = locate();
    return dispatcher ? dispatcher->subscribe(name, std::move(callback)) : nullptr;
}

int Rsd_EnbStart(const std::string& name, const std::function<int()>& start, std::function<void()> stop) {
    if (!stop)
        return rsdLog.failure("EnbStart null parameter(s).");
    const auto dispatcher = locate();
    return Zos_Result(dispatcher && dispatcher->startEnabler(name, start, std::move(stop)));
}

void Rsd_EnbStop(const std::string& name) {
    if (const auto dispatcher = locate())
        dispatcher->stopEnabler(name);
}

int Rsd_TqPerform(uint32_t type, std::function<void()> work) {
    if (type > RSD_TQ_WORKER_2)
        return rsdLog.failure("TqPerform invalid type %d.", int(type));
    const auto dispatcher = locate();
    if (!dispatcher)
        return ZOS_FAILED;
    return dispatcher->perform(type, std::move(work)) ? ZOS_OK : rsdLog.failure("TqPerform perform.");
}
