#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <string>
#include <string_view>

// The settings of the access API. They work on any thread, whether the module runs or not. The access entry and the
// application key are read at Arc_AcOpen, the others at each Arc_AcSignIn. Until they are set, they are the settings
// "arc.access_entry", "arc.app_key", "arc.user_uri", "arc.password" and "arc.domain".

/// The bits of the session id mode. With neither the id is "<>".
enum ARC_SESS_ID_MODE : uint32_t {
    ARC_SESS_ID_UNIFIED = 1, ///< "<UnifiedSession>": all devices of an account compete for one session
    ARC_SESS_ID_DEVICE = 2,  ///< "<device id>", unless unified
};

/// A mask of ZOS_LOG_LEVEL bits, applied before the runtime's own.
uint32_t Arc_CfgGetLogLevel();
void Arc_CfgSetLogLevel(uint32_t mask);
uint32_t Arc_CfgGetSessIdMode();
void Arc_CfgSetSessIdMode(uint32_t mode);

/// An object id of less than 512 bytes, such as "AccessEntry:sudp -h 127.0.0.1 -p 9851;".
std::string Arc_CfgGetAccessEntry();
int Arc_CfgSetAccessEntry(std::string_view objectId);

// These setters refuse 128 bytes or more.
std::string Arc_CfgGetAppKey();
int Arc_CfgSetAppKey(std::string_view key);
/// "type:id" within the provisioned domain, or "[type:id@domain]".
std::string Arc_CfgGetUserUri();
int Arc_CfgSetUserUri(std::string_view uri);
std::string Arc_CfgGetPassword();
int Arc_CfgSetPassword(std::string_view password);
/// Only kept: a sign-in uses the domain that provisioning has named.
std::string Arc_CfgGetDomain();
int Arc_CfgSetDomain(std::string_view domain);

/// As the runtime gave them when the settings were first used.
std::string Arc_CfgGetAppId();
std::string Arc_CfgGetDeviceId();
