#pragma once

#include <string>

/// 40 hexadecimal characters, made once at random and kept in a file of mode 0600. Where that can't be written, the id
/// holds for this process.
std::string Zos_GetDeviceId();
/// Where the device id is kept. Until set: "mirovo/device-id" in the user's data folder ($XDG_DATA_HOME).
void Zos_CfgSetDeviceIdFile(const std::string& path);

/// The application's bundle identifier; "UNKNOWN" until its host has set one.
std::string Zos_GetAppId();
void Zos_CfgSetAppId(const std::string& id);
