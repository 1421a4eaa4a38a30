#include "rtc/mme/common/QualityRating.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace rtc {
namespace {

/// From 0 to 100, falling with the logarithm of the value.
int score(double value, double slope, double offset) {
    return std::clamp(int(slope * std::log(value) + offset), 0, 100);
}

int rttScore(int ms) {
    return ms < 11 ? 100 : ms >= 2000 ? 0 : score(ms, -19.58, 149.58);
}

int lossScore(uint32_t percent) {
    return percent < 2 ? 100 : percent >= 30 ? 0 : score(percent / 100.0, -29.43, -29.637);
}

int jitterScore(uint32_t ms) {
    return ms < 2 ? 100 : ms > 500 ? 0 : score(ms, -19.04, 116.91);
}

} // namespace

uint32_t rateQuality(int rttMs, uint32_t lossPercent, uint32_t jitterMs) {
    constexpr std::array LeastProductFor2To5{30'000, 60'000, 310'000, 610'000};
    const int product = rttScore(rttMs) * lossScore(lossPercent) * jitterScore(jitterMs);
    return 1 + std::ranges::count_if(LeastProductFor2To5, [&](int least) { return product >= least; });
}

const char* qualityName(uint32_t rating) {
    constexpr std::array Names{"Unknown", "Very Bad", "Bad", "Normal", "Good", "Very Good"};
    return Names[rating < Names.size() ? rating : 0];
}

} // namespace rtc
