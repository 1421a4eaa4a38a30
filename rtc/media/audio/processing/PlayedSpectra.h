#pragma once

#include "rtc/media/sound/Fft.h"
#include "rtc/media/sound/Samples.h"

#include <array>
#include <utility>

namespace qivmme::audio {

/// What was played of late, as far back as its echo is heard, in the form in which EchoFilter takes it: spectra of
/// pre-emphasised sound, one for each partition of the path.
class PlayedSpectra {
public:
    static constexpr size_t Size = 512;
    static constexpr size_t Bins = Size / 2 + 1;
    static constexpr size_t Partitions = 16;
    static constexpr size_t PartitionFrames = 2;
    using Block = std::array<float, FrameSamples>;
    struct Parts {
        std::array<float, Bins> real{};
        std::array<float, Bins> imaginary{};
    };

    void add(const Block& sound);
    const Parts& at(size_t partition) const {
        return _spectra[(_newest + partition * PartitionFrames) % _spectra.size()];
    }

    static constexpr float Emphasis = 0.9f;
    /// Evens out the spectrum of speech, whose lower part would cover the rest at the edges of a block.
    static float emphasise(float sample, float& last) { return sample - Emphasis * std::exchange(last, sample); }

    static const Fft& fft();

private:
    std::array<float, Size> _sound{};
    float _last = 0;
    /// A ring in which each is followed by the one before it.
    std::array<Parts, Partitions * PartitionFrames> _spectra{};
    size_t _newest = 0;
};

} // namespace qivmme::audio
