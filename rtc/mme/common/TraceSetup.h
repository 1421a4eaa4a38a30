#pragma once

#include <cstdint>
#include <string_view>

// The one trace of the voice and the video engine, under the settings of MmeConfig.h.
namespace rtc {

/// Sends the trace to the trace log or to a file of its own, and sets its filter.
void startEngineTrace();
/// No more goes to the trace log.
void stopEngineTrace();

/// A level other than 0 sets the filter, and a name has the trace written to the next file of that name. With neither,
/// that file is closed.
void setEngineTrace(std::string_view name, uint32_t level);

} // namespace rtc
