#include "rtc/sessions/profiles/Msp.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/ProfileDatabase.h"
#include "rtc/src/zos/Slots.h"

using namespace rtc;

namespace {

constexpr uint32_t Slot = 128;
constexpr size_t LongestHost = 63;

std::shared_ptr<ProfileDatabase> locate() {
    return Zos_SysEnvLocate<ProfileDatabase>(Slot);
}

ServiceAddress& addressOf(MspService service, SystemProfile& profile) {
    if (service == MspService::DeviceParameters)
        return profile.deviceParameters;
    return service == MspService::Statistics ? profile.statistics : profile.logUpload;
}

} // namespace

int Msp_DbInit() {
    if (Zos_SysEnvAttach<ProfileDatabase>(Slot))
        mspLog.info("init db ok.");
    return ZOS_OK;
}

void Msp_DbDestroy() {
    if (!locate())
        return;
    Zos_SysEnvDetach(Slot);
    mspLog.info("destroy db ok.");
}

int Msp_AttachComp(std::unique_ptr<ProfileComponent> component) {
    const auto database = locate();
    return Zos_Result(database && database->attach(std::move(component)));
}

int Msp_DetachComp(std::string_view name) {
    const auto database = locate();
    return Zos_Result(database && database->detach(name));
}

ProfileComponent* Msp_DbLocate(std::string_view name) {
    const auto database = locate();
    return database ? database->find(name) : nullptr;
}

int Msp_DbLoad(const std::string& path) {
    const auto database = locate();
    if (!database)
        return ZOS_FAILED;
    database->load(path);
    database->save(path);
    database->notify(MSP_NEW_BORN);
    return ZOS_OK;
}

int Msp_DbFlush(const std::string& path) {
    const auto database = locate();
    return Zos_Result(database && database->save(path));
}

int Msp_DbNotify(std::string_view change) {
    const auto database = locate();
    if (database)
        database->notify(change);
    return Zos_Result(database != nullptr);
}

std::optional<ServiceAddress> Msp_GetService(MspService service) {
    auto* profile = Msp_DbLocate<SystemProfile>();
    return profile ? std::optional(addressOf(service, *profile)) : std::nullopt;
}

int Msp_SetService(MspService service, const ServiceAddress& address) {
    auto* profile = Msp_DbLocate<SystemProfile>();
    if (!profile || address.host.empty() || address.host.size() > LongestHost)
        return ZOS_FAILED;
    ServiceAddress& stored = addressOf(service, *profile);
    stored = {address.host, address.port, address.path.empty() ? stored.path : address.path};
    if (service == MspService::DeviceParameters)
        profile->applyDeviceParameters();
    return ZOS_OK;
}
