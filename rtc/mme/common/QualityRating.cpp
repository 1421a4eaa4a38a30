#include "rtc/mme/common/QualityRating.h"

#include "rtc/media/rate/LinkScore.h"

#include <algorithm>
#include <array>

namespace rtc {

uint32_t rateQuality(int rttMs, uint32_t lossPercent, uint32_t jitterMs) {
    constexpr std::array LeastScoreFor2To5{30'000, 60'000, 310'000, 610'000};
    const int score = qivmme::linkScore(rttMs, lossPercent, jitterMs);
    return 1 + std::ranges::count_if(LeastScoreFor2To5, [&](int least) { return score >= least; });
}

const char* qualityName(uint32_t rating) {
    constexpr std::array Names{"Unknown", "Very Bad", "Bad", "Normal", "Good", "Very Good"};
    return Names[rating < Names.size() ? rating : 0];
}

} // namespace rtc
