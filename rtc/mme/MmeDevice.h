#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// What the provisioning files and the capacity tables choose their values by.
struct MmeDeviceInfo {
    /// The kind of device, such as "iPhone" or "Linux".
    std::string model{};
    /// The hardware's identifier, such as "iPhone7,2" or "x86_64"; empty when it is not known.
    std::string hwMachine{};
    /// Such as "9.3.2".
    std::string osVersion{};
};

/// This machine's system name, architecture and kernel version, unless others were set.
MmeDeviceInfo Mme_OsGetDevice();
/// For a host that knows better, and for tests. `std::nullopt` goes back to the machine's own.
void Mme_OsSetDevice(std::optional<MmeDeviceInfo> device);

/// "Unknown" when there is none.
std::string Mme_OsGetHwMachine();
/// major << 16 | minor << 8 | patch
uint32_t Mme_OsGetVersion();
