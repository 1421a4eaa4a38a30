#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <array>

namespace qivmme {

/// Brightens dark pictures and darkens glaring ones by a gamma curve that follows the scene's mean luma.
class BrightnessEnhancer {
public:
    void apply(I420Frame& frame);

private:
    bool _started = false;
    double _smoothedLuma = 0;
    /// The mean for which the table was made, and how often it has been used since.
    double _tableLuma = -100;
    int _tableUses = 0;
    std::array<uint8_t, 256> _gammaTable{};
};

/// Stretches the luma away from its mean, as far as the ends of its histogram leave room.
void enhanceContrast(I420Frame& frame);

/// Makes the colours a fifth stronger.
void enhanceColor(I420Frame& frame);

} // namespace qivmme
