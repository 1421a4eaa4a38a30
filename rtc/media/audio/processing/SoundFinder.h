#pragma once

#include "rtc/media/sound/Fft.h"

#include <optional>

namespace qivmme::audio {

/// Finds a piece of sound in a longer one, whatever else is heard over it, by the phases of both.
class SoundFinder {
public:
    static constexpr size_t LongestSound = 8192;

    /// The place in `sound`, in samples, where the piece fits clearly better than anywhere else.
    std::optional<double> find(std::vector<float> piece, const std::vector<float>& sound) const;

private:
    Fft _fft{LongestSound};
};

} // namespace qivmme::audio
