#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

/// What the stack needs to know of the app that it runs in. Any of the functions may be missing.
struct MtcHost {
    std::string bundleId = "UNKNOWN";
    std::string bundleName = "Mirovo";
    std::string bundleVersion{};
    /// The log goes to "mtc/log" in the first, the profiles to "mtc/profiles" in the second.
    std::string cachesFolder = ".";
    std::string documentsFolder = ".";
    std::string language = "en";
    /// Whether the user's password goes into the profile, for a later login that comes without one. It is only obscured
    /// there, so a host that has the password at each login should say no.
    bool savesPassword = true;

    std::function<bool()> isInBackground{};
    /// The token is to come back through MtcPushManager::RegisterDeviceToken.
    std::function<void(uint32_t types)> registerForRemoteNotifications{};
    std::function<void()> cancelLocalNotifications{};
    /// Gets the lines that are meant for a console, those of the log included. Without it they go to standard output.
    /// Any thread may call it.
    std::function<void(const std::string& line)> print{};
};

// The host posts these two to the notification centre.
inline constexpr char MtcHostWillEnterForegroundNotification[] = "MtcHostWillEnterForegroundNotification";
inline constexpr char MtcHostDidEnterBackgroundNotification[] = "MtcHostDidEnterBackgroundNotification";

/// Before Mtc_Init.
void Mtc_SetHost(MtcHost host);

/// Starts the stack, without touching the network. Hand the main loop to Zos_CfgSetMainQueue and start the device
/// layer first. A second call is harmless.
int Mtc_Init(const std::optional<std::string>& appKey);
/// For the end of the process: closes the client without signing out, and stops every thread of the stack.
void Mtc_Destroy();

/// Refuses 500 characters or more; an empty path means ".".
int Mtc_CliSetLogDir(const std::string& folder);
std::string Mtc_CliGetLogDir();
/// 0 nothing, 1 errors, 2 information, 3 debugging, 4 function traces.
int Mtc_CliSetLogLevel(uint32_t level);
/// Cut to 63 characters.
int Mtc_CliSetAppVer(const std::string& version);
std::string Mtc_CliGetAppVer();
/// Counts from the next login.
int Mtc_CliSetAppKey(const std::string& key);
std::string Mtc_CliGetDevId();

bool Mtc_IsMainThread();
const char* Mtc_GetVersion();

/// How the app is to open the camera and the audio device.
int Mtc_MdmGetCaptureParms(uint32_t& width, uint32_t& height, uint32_t& frameRate);
bool Mtc_MdmGetOsAec();
bool Mtc_MdmGetOsAgc();
