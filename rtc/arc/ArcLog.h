#pragma once

#include "rtc/src/zos/ModuleLog.h"

namespace rtc::arc {

/// Arc_CfgSetLogLevel sets the masks of both: the access API's own lines, and those of the RPC client under it.
inline constinit ModuleLog arcLog{"ARC"};
inline constinit ModuleLog clientLog{"ARCL"};

} // namespace rtc::arc
