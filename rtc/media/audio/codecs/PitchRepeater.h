#pragma once

#include "rtc/media/sound/Samples.h"

namespace qivmme::audio {

/// Conceals a loss by repeating the last pitch period, more and more softly, as G.711 Appendix I does.
class PitchRepeater {
public:
    /// For all sound that has been received. The first after a loss is blended with what was made up.
    void pass(std::span<int16_t> sound);
    void conceal(std::span<int16_t> sound);

private:
    void takeLastPeriod();
    float nextSample();
    void remember(SampleSpan sound);

    Samples _history = Samples(40 * SamplesPerMs);
    /// Empty unless a loss is being concealed.
    std::vector<float> _period;
    size_t _samplesConcealed = 0;
};

} // namespace qivmme::audio
