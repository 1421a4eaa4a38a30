#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <random>
#include <vector>

namespace qivmme {

/// The noise of a webcam's sensor, for drawn pictures of one size: without it they need much less of a bit rate than
/// what a real camera films. Every run gets the same.
class Grain {
public:
    Grain(int width, int height);

    /// The noise is unlike that of the pictures before.
    void addTo(I420Frame& frame);

private:
    /// Twice as much as a picture takes, from any place in its first half on.
    std::vector<int8_t> _noise;
    std::minstd_rand _random;
};

} // namespace qivmme
