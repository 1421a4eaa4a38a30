#include "rtc/mdm/Mdm.h"

#include "rtc/mdm/Capabilities.h"
#include "rtc/mdm/MdmLog.h"
#include "rtc/mdm/MdmStore.h"
#include "rtc/mdm/ParameterFiles.h"
#include "rtc/mme/MmeConfig.h"
#include "rtc/src/zos/Slots.h"

#include <mutex>

using namespace rtc::mdm;

namespace {

constexpr uint32_t MdmSlot = 83;

struct MDM_CFG {
    std::mutex mutex;
    std::string serverAddress = "127.0.0.1";
    uint16_t serverPort = 8882;
};

/// Exists from the start to the stop.
struct MDM_ENV {
    /// Is held during the load, so that a reader waits for it.
    std::mutex mutex;
    std::shared_ptr<const Parameters> parameters = std::make_shared<Parameters>();
};

template <class Use>
auto withConfig(Use use) {
    const auto config = Zos_SysCfgObtain<MDM_CFG>(MdmSlot);
    const std::lock_guard lock(config->mutex);
    return use(*config);
}

} // namespace

std::shared_ptr<const Parameters> rtc::mdm::currentParameters() {
    const auto environment = Zos_SysEnvLocate<MDM_ENV>(MdmSlot);
    if (!environment)
        return std::make_shared<Parameters>();
    const std::lock_guard lock(environment->mutex);
    return environment->parameters;
}

int Mdm_Start() {
    const auto environment = Zos_SysEnvAttach<MDM_ENV>(MdmSlot);
    if (!environment) {
        Zos_LogError("mdm attach environment.");
        return ZOS_FAILED;
    }
    const std::lock_guard lock(environment->mutex);
    auto parameters = std::make_shared<Parameters>();
    environment->parameters = parameters;
    return Mdm_Load(*parameters, Mme_CfgGetProfDir(), {Mdm_GetDevModel(), Mdm_GetHwMachine(), Mdm_GetOsVersion()});
}

void Mdm_Stop() {
    Zos_SysCfgDetach(MdmSlot);
    Zos_SysEnvDetach(MdmSlot);
}

int CalcRecvCaps(bool audioOnly, MdmVideoCaps& caps, uint32_t& level) {
    caps = Capabilities(*currentParameters()).receive(audioOnly, level);
    return ZOS_OK;
}

int CalcSendCaps(const MdmVideoCaps& request, MdmVideoCaps& caps) {
    caps = Capabilities(*currentParameters()).send(request);
    return ZOS_OK;
}

int GetCaptureSize(uint16_t& width, uint16_t& height) {
    const auto size = Capabilities(*currentParameters()).captureSize();
    width = uint16_t(size.width);
    height = uint16_t(size.height);
    rtc::mdmLog.info("GetCaptureSize: %dx%d", width, height);
    return ZOS_OK;
}

bool Mdm_GetOsAec() {
    return currentParameters()->text("mmp.aec.mode").starts_with("OS");
}

bool Mdm_GetOsAgc() {
    return true;
}

std::string Mdm_GetDevModel() {
    return Mme_OsGetDevice().model;
}

std::string Mdm_GetHwMachine() {
    return Mme_OsGetHwMachine();
}

std::string Mdm_GetOsVersion() {
    return Mme_OsGetDevice().osVersion;
}

std::string Mdm_CfgGetSrvAddr() {
    return withConfig([](MDM_CFG& config) { return config.serverAddress; });
}

int Mdm_CfgSetSrvAddr(const std::string& address) {
    constexpr size_t LongestIpv4Address = 15;
    withConfig([&](MDM_CFG& config) { config.serverAddress = address.substr(0, LongestIpv4Address); });
    return ZOS_OK;
}

uint16_t Mdm_CfgGetSrvPort() {
    return withConfig([](MDM_CFG& config) { return config.serverPort; });
}

int Mdm_CfgSetSrvPort(uint16_t port) {
    withConfig([&](MDM_CFG& config) { config.serverPort = port; });
    return ZOS_OK;
}
