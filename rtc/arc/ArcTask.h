#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>

/// Where the runtime keeps the module's state and its settings.
inline constexpr uint32_t ARC_SLOT = 34;

/// Starts the access API in a running runtime. Succeeds when it runs already.
int Arc_TaskStart();
/// Closes what is still open, as the end of the runtime does too.
void Arc_TaskStop();
