#pragma once

#include "rtc/src/zos/ModuleLog.h"

// The logs of the session layer and the client API. They share one level mask.
namespace rtc {

inline constinit ModuleLog msfLog{"MSF"};
inline constinit ModuleLog mnfLog{"MNF"};
inline constinit ModuleLog rsdLog{"RSD"};
inline constinit ModuleLog rseLog{"RSE"};
inline constinit ModuleLog rmeLog{"RME"};
inline constinit ModuleLog rneLog{"RNE"};
inline constinit ModuleLog mspLog{"MSP"};
inline constinit ModuleLog mnpLog{"MNP"};
inline constinit ModuleLog mtcLog{"MTC"};
/// For the entry points that an app calls.
inline constinit ModuleLog mtcApiLog{"MTCAPI"};

/// What a line shows in place of a secret; the log is uploaded on request.
inline constexpr char HiddenSecret[] = "***";

} // namespace rtc

inline uint32_t Msf_CfgGetLogLevel() {
    return rtc::msfLog.mask();
}

inline int Msf_CfgSetLogLevel(uint32_t mask) {
    using namespace rtc;
    for (ModuleLog* log : {&msfLog, &mnfLog, &rsdLog, &rseLog, &rmeLog, &rneLog, &mspLog, &mnpLog, &mtcLog, &mtcApiLog})
        log->setMask(mask);
    return ZOS_OK;
}
