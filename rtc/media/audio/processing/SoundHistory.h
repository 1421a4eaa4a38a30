#pragma once

#include "rtc/media/sound/Samples.h"

namespace qivmme::audio {

/// The last two seconds of a stream. Positions count samples from its start; at one that isn't held there is silence.
class SoundHistory {
public:
    void add(const Frame& frame);
    /// The position of the next sample.
    int64_t end() const { return _end; }

    std::vector<float> range(int64_t begin, size_t count) const;
    float energy(int64_t begin, size_t count) const;
    /// The frame that starts at a position between two samples, with `step` from each sample to the next.
    Frame interpolate(double begin, double step) const;

private:
    static constexpr int64_t Length = 32768;

    std::vector<float> _samples = std::vector<float>(Length);
    int64_t _end = 0;
};

/// Whether there is enough in the sound to measure an echo by.
bool isAudible(const std::vector<float>& sound);
/// Multiplies by a Hann window.
void taper(std::vector<float>& sound);

} // namespace qivmme::audio
