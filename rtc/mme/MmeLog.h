#pragma once

#include "rtc/src/zos/ModuleLog.h"

#include <string_view>

namespace rtc {

inline constexpr uint32_t DefaultMediaLogMask = 15;

// The logs of the environment, of voice and of video. Mme_CfgSetLogLevel sets the mask of all three.
inline constinit ModuleLog mmeLog{"MME", DefaultMediaLogMask};
inline constinit ModuleLog mvcLog{"MVC", DefaultMediaLogMask};
inline constinit ModuleLog mvdLog{"MVD", DefaultMediaLogMask};

} // namespace rtc

// The engines' trace log: "mme0.log" and "mme1.log" in the log folder take turns, 100,000 lines each.

/// Empties and opens the missing or else the older of the two files, unless one is open.
int Mme_LogFileOpen();
/// Writes the text and a line feed. Fails while no file is open.
int Mme_TraceWrite(std::string_view text);
