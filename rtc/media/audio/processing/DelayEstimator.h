#pragma once

#include "rtc/media/audio/processing/SoundHistory.h"
#include "rtc/media/sound/Fft.h"

#include <deque>
#include <optional>

namespace qivmme::audio {

/// Finds where in the speaker's sound the echo in the microphone comes from, up to 640 ms back and to a quarter of a
/// millisecond, by correlating the two.
class DelayEstimator {
public:
    struct Finding {
        /// The microphone's sample n holds the echo of the speaker's sample n + lag.
        int64_t lag;
        /// Several looks have agreed well enough.
        bool certain;
    };

    /// Looks at the newest sound of both. Of several echoes, as from two speakers, it gives the first.
    std::optional<Finding> look(const SoundHistory& speaker, const SoundHistory& microphone);

    /// How far the last looks lie from their median, on average, in samples.
    int spread() const;

private:
    struct Look {
        int64_t lag;
        /// Of the correlation's peak: 1 when all phases agree.
        float strength;
    };

    std::optional<Look> firstEcho(const SoundHistory& speaker, const SoundHistory& microphone) const;

    Fft _fft{4096};
    std::deque<Look> _recent;
};

} // namespace qivmme::audio
