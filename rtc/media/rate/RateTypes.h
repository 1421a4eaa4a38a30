#pragma once

#include <cstdint>

namespace qivmme {

/// The engine's codec types, by the same numbers.
enum class SendCodecType { H263 = 0, H264 = 1, H264Svc = 2, Vp8 = 3, I420 = 4, None = 7 };

/// How freely the encoder spends its rate.
enum class BitrateMode {
    Full = 0,    ///< all that it is given, which also probes the path for more
    Save = 1,    ///< no more than the picture needs
    Reduced = 2, ///< it overshoots even with a coarse quantiser, and must give up quality
    Minimal = 3, ///< the same, by far
};

struct EncodeSize {
    uint16_t width = 0;
    uint16_t height = 0;

    uint32_t pixels() const { return uint32_t{width} * height; }
    bool operator==(const EncodeSize&) const = default;
};

} // namespace qivmme
