#include "rtc/src/client/room/media/AdaptationRules.h"

#include "rtc/media/rate/LinkScore.h"

#include <algorithm>
#include <array>

namespace vyx {
namespace {

/// What the layers 0 to `top` cost when no level is above `cap`. `scaled` turns a rate of the table into the one to
/// pay.
template <class Scale>
uint64_t costOf(const VideoLayersProfile& profile, const LayerLevels& levels, int top, int cap, int fecPercent,
                Scale scaled) {
    uint64_t cost = 0;
    for (int spatial = 0; spatial <= top; ++spatial)
        if (levels[spatial] != 0)
            cost += scaled(profile.rate(spatial, std::min<int>(levels[spatial], cap))) +
                    scaled(profile.rate(spatial, 1)) * fecPercent / 100;
    return cost;
}

void lowerTo(LayerLevels& levels, int top, int cap) {
    for (int spatial = 0; spatial <= top; ++spatial)
        levels[spatial] = std::min<int>(levels[spatial], cap);
}

} // namespace

LayerLevels levelsWithin(const VideoLayersProfile& profile, LayerLevels requested) {
    for (int spatial = profile.spatialLayers; spatial < MaxSpatialLayers; ++spatial) {
        if (requested[spatial] != 0)
            requested[profile.spatialLayers - 1] = MaxTemporalLevel;
        requested[spatial] = 0;
    }
    return requested;
}

uint64_t requiredRate(const VideoLayersProfile& profile, const LayerLevels& levels) {
    return costOf(profile, levels, profile.spatialLayers - 1, MaxTemporalLevel, 100,
                  [](uint64_t rate) { return rate; });
}

uint32_t lessRepeats(uint32_t available, uint32_t sendRate, uint8_t fractionLost) {
    const uint64_t repeats = uint64_t(sendRate) * fractionLost / 255;
    return 2 * repeats > available ? available / 2 : available - repeats;
}

LayerLevels fitCameraLevels(const VideoLayersProfile& profile, LayerLevels levels, uint32_t budget, uint32_t frameRate,
                            int fecPercent) {
    const auto atFrameRate = [frameRate](uint64_t rate) { return rate * frameRate / FullFrameRate; };
    for (int top = MaxSpatialLayers - 1; top >= 0; --top) {
        if (levels[top] == 0)
            continue;
        for (int cap = MaxTemporalLevel; cap >= 1; --cap) {
            if (costOf(profile, levels, top, cap, fecPercent, atFrameRate) <= budget) {
                lowerTo(levels, top, cap);
                return levels;
            }
        }
        levels[top] = 0;
        if (top > 0)
            levels[top - 1] = MaxTemporalLevel;
    }
    return levels;
}

ScreenFit fitScreenLevels(const VideoLayersProfile& profile, LayerLevels levels, uint32_t budget, int fecPercent) {
    const auto low30Bits = [](uint64_t rate) { return rate & 0x3FFF'FFFF; };
    uint64_t cost = 0;
    for (int top = MaxSpatialLayers - 1; top >= 0; --top) {
        for (int cap = MaxTemporalLevel; cap >= 1 && levels[top] != 0; --cap) {
            cost = costOf(profile, levels, top, cap, fecPercent, low30Bits);
            if (cost <= budget) {
                lowerTo(levels, top, cap);
                return {levels, uint32_t(cost)};
            }
        }
    }
    return {levels, uint32_t(std::min<uint64_t>(cost, UINT32_MAX))};
}

bool audioFecFor(int lossPercent, bool current) {
    return lossPercent > 4 || (lossPercent >= 2 && current);
}

int videoFecPercentFor(int lossPercent, int current) {
    constexpr int LossStep = 5;
    constexpr int FecStep = 20;
    if (lossPercent <= 1)
        return 0;
    const int reached = std::min(100, lossPercent / LossStep * FecStep);
    const bool betweenSteps = lossPercent % LossStep != 0 && reached < 100;
    return betweenSteps && current >= reached + FecStep ? reached + FecStep : reached;
}

int qualityGrade(uint32_t rttMs, uint32_t lossPercent, uint32_t jitterMs, uint32_t cap) {
    constexpr std::array LeastScoreFor2To5{60'000, 110'000, 310'000, 610'000};
    const int score = qivmme::linkScore(rttMs, lossPercent, jitterMs);
    const auto grade = 1 + std::ranges::count_if(LeastScoreFor2To5, [&](int least) { return score >= least; });
    return int(std::min<uint32_t>(grade, cap == 0 ? 3 : cap));
}

} // namespace vyx
