#pragma once

#include "rtc/src/zos/ModuleLog.h"

namespace rtc {

inline constinit ModuleLog mdmLog{"MDM", 15};

} // namespace rtc
