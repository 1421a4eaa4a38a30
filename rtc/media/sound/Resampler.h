#pragma once

#include "rtc/media/sound/Samples.h"

#include <memory>

struct SpeexResamplerState_;

namespace qivmme::audio {

/// Changes the rate of a mono stream. Between equal rates it copies.
class Resampler {
public:
    static constexpr bool supports(int64_t rate) { return rate >= 8000 && rate <= 192000; }

    Resampler(int fromRate, int toRate);

    /// Whole 10 ms give whole 10 ms.
    Samples convert(SampleSpan sound);

private:
    int _fromRate;
    int _toRate;
    std::unique_ptr<SpeexResamplerState_, void (*)(SpeexResamplerState_*)> _state;
};

} // namespace qivmme::audio
