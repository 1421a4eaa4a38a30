#pragma once

#include <cstdint>

// What a picture of some size and frame rate costs, as curves and a table that were fitted to an encoder. Bit rates
// are in kbit/s, pixel rates in thousands of pixels a second.
namespace qivmme {

/// The pixel rate that a bit rate can carry.
constexpr double pixelRateCarriedBy(double kbps) {
    return 0.010886 * kbps * kbps + 7.1825 * kbps - 149.212;
}

constexpr double kbpsNeededFor(double pixelRate) {
    return 0.066 * pixelRate + 72.919;
}

/// The bit rate of a picture in relation to that of 100,000 pixels at about 10 frames a second. A larger picture needs
/// fewer bits a pixel, and a faster one fewer bits a frame.
double pictureComplexity(double pixels, double frameRate);

/// The levels are -1 until they are known.
struct RequiredBitrates {
    /// More than this improves nothing.
    float max = -1;
    /// The picture looks good.
    float enough = -1;
    /// The smallest picture at its lowest frame rate.
    float min = -1;

    static RequiredBitrates of(double pixels, double frameRate);
};

/// The frame rate at which a picture of that many pixels is best sent; beyond 30 for a generous bit rate.
uint32_t frameRateCarriedBy(uint32_t kbps, uint32_t pixels);

} // namespace qivmme
