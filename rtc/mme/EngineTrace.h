#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// How the trace settings of MmeConfig.h reach an engine.
namespace rtc {

/// The engines' trace filter for a trace level.
uint32_t traceFilterFor(uint32_t level);

/// The missing or else the older of "<name>0.log" and "<name>1.log" in the media log folder, which is made if need be.
std::string nextTraceFile(std::string_view name);

} // namespace rtc
