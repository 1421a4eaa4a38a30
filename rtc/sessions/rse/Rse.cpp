#include "rtc/sessions/rse/Rse.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/call/Calls.h"
#include "rtc/sessions/rse/conference/Conferences.h"
#include "rtc/src/zos/Slots.h"

using namespace rtc;

namespace {

constexpr uint32_t Slot = 154;
constexpr char Name[] = "RSE";

int Rse_EnbInit(const rse::CallHost& host) {
    const auto environment = Zos_SysEnvObtain<rse::Environment>(Slot);
    environment->calls = std::make_shared<rse::Calls>(host);
    // Conferences work without it.
    environment->calls->listen();
    environment->conferences = std::make_shared<rse::Conferences>();
    return ZOS_OK;
}

void Rse_EnbDestroy() {
    Rse_EnvLocate()->calls.reset();
    Rse_EnvLocate()->conferences.reset();
    Zos_SysEnvDetach(Slot);
}

} // namespace

int Rse_EnbStart(rse::CallHost host) {
    const auto start = [&] { return Rse_EnbInit(host); };
    return Rsd_EnbStart(Name, start, Rse_EnbDestroy) == ZOS_OK ? ZOS_OK : rseLog.failure("enabler start.");
}

void Rse_EnbStop() {
    Rsd_EnbStop(Name);
}

std::shared_ptr<rse::Environment> Rse_EnvLocate() {
    return Zos_SysEnvLocate<rse::Environment>(Slot);
}
