#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace qivmme {

/// Brings the samples of a JPEG, which use all values from 0 to 255, into the range of video. It begins at 16 and ends
/// at `top`, which is 235 for luma and 240 for chroma.
inline void narrowRange(std::span<uint8_t> samples, int top) {
    std::array<uint8_t, 256> narrow;
    for (int sample = 0; sample < 256; ++sample)
        narrow[sample] = static_cast<uint8_t>(16 + (sample * (top - 16) + 127) / 255);
    for (uint8_t& sample : samples)
        sample = narrow[sample];
}

} // namespace qivmme
