#pragma once

#include <cstdint>

namespace rtc {

/// Rates one direction of a stream from 1 (very bad) to 5 (very good). A negative round trip means that it is unknown.
uint32_t rateQuality(int rttMs, uint32_t lossPercent, uint32_t jitterMs);

/// "Very Bad" to "Very Good", and "Unknown" for what is no rating.
const char* qualityName(uint32_t rating);

} // namespace rtc
