#pragma once

#include "rtc/src/clock/Clock.h"

#include <cstdint>

// Stamps. Time-outs are measured with rtc::monotonicTime(), which a change of the date doesn't move.

/// The nanoseconds since 1970, in whole microseconds.
inline uint64_t Zos_GetNsTime() {
    return std::chrono::floor<std::chrono::microseconds>(rtc::wallTime()).count() * 1000;
}

/// The seconds since 1970.
inline int64_t Zos_Time() {
    return std::chrono::floor<std::chrono::seconds>(rtc::wallTime()).count();
}
