#include "rtc/media/rate/LinkScore.h"

#include <algorithm>
#include <cmath>

namespace qivmme {
namespace {

int score(double value, double slope, double offset) {
    return std::clamp(int(slope * std::log(value) + offset), 0, 100);
}

int rttScore(int64_t ms) {
    return ms < 11 ? 100 : ms >= 2000 ? 0 : score(double(ms), -19.58, 149.58);
}

int lossScore(uint32_t percent) {
    return percent < 2 ? 100 : percent >= 30 ? 0 : score(percent / 100.0, -29.43, -29.637);
}

int jitterScore(uint32_t ms) {
    return ms < 2 ? 100 : ms > 500 ? 0 : score(ms, -19.04, 116.91);
}

} // namespace

int linkScore(int64_t rttMs, uint32_t lossPercent, uint32_t jitterMs) {
    return rttScore(rttMs) * lossScore(lossPercent) * jitterScore(jitterMs);
}

} // namespace qivmme
