#pragma once

#include "rtc/src/client/room/MediaStreams.h"

// How a room fits its media to the network, as plain arithmetic. Rates are in bit/s.
namespace vyx {

inline constexpr uint32_t FullFrameRate = 30;

/// A request for a layer above the top one becomes one for all of the top one.
LayerLevels levelsWithin(const VideoLayersProfile& profile, LayerLevels requested);
/// What the levels need, with their lowest level once more for its protection.
uint64_t requiredRate(const VideoLayersProfile& profile, const LayerLevels& levels);
/// What is left of `available` once the repeats for the reported loss (in 255ths) are paid for; at least half of it.
uint32_t lessRepeats(uint32_t available, uint32_t sendRate, uint8_t fractionLost);

/// Lowers the frame rate of all layers until they fit. When even the lowest doesn't, the top layer gives way to the
/// one below it.
LayerLevels fitCameraLevels(const VideoLayersProfile& profile, LayerLevels wanted, uint32_t budget, uint32_t frameRate,
                            int fecPercent);

struct ScreenFit {
    LayerLevels levels{};
    uint32_t cost = 0;
};

/// The screen gives up frame rate only, and never a layer.
ScreenFit fitScreenLevels(const VideoLayersProfile& profile, LayerLevels wanted, uint32_t budget, int fecPercent);

/// Both rise with the loss at once, and fall only when it has clearly gone down.
bool audioFecFor(int lossPercent, bool current);
int videoFecPercentFor(int lossPercent, int current);

/// From 1 (poor) to 5, and at most `cap`, where 0 stands for 3.
int qualityGrade(uint32_t rttMs, uint32_t lossPercent, uint32_t jitterMs, uint32_t cap);

} // namespace vyx
