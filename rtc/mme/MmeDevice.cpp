#include "rtc/mme/MmeDevice.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"

#include <mutex>
#include <sys/utsname.h>

namespace {

struct ChosenDevice {
    std::mutex mutex;
    std::optional<MmeDeviceInfo> device;
};

MmeDeviceInfo thisMachine() {
    utsname system{};
    if (uname(&system) != 0)
        return {};
    return {.model = system.sysname, .hwMachine = system.machine, .osVersion = system.release};
}

/// 0 for "rc1", and 18 for "18-generic".
uint32_t leadingNumber(std::string_view text) {
    return rtc::parseNumber<uint32_t>(text.substr(0, text.find_first_not_of("0123456789"))).value_or(0);
}

} // namespace

MmeDeviceInfo Mme_OsGetDevice() {
    auto& chosen = rtc::immortal<ChosenDevice>();
    const std::lock_guard lock(chosen.mutex);
    return chosen.device ? *chosen.device : thisMachine();
}

void Mme_OsSetDevice(std::optional<MmeDeviceInfo> device) {
    auto& chosen = rtc::immortal<ChosenDevice>();
    const std::lock_guard lock(chosen.mutex);
    chosen.device = std::move(device);
}

std::string Mme_OsGetHwMachine() {
    const std::string name = Mme_OsGetDevice().hwMachine;
    return name.empty() ? "Unknown" : name;
}

uint32_t Mme_OsGetVersion() {
    const std::string text = Mme_OsGetDevice().osVersion;
    auto parts = rtc::split(text, '.');
    parts.resize(3);
    // A kernel's patch level may pass 255, and must not spill into the minor version.
    return leadingNumber(parts[0]) << 16 | leadingNumber(parts[1]) << 8 | std::min(leadingNumber(parts[2]), 255u);
}
