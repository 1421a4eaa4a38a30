#pragma once

#include "rtc/media/audio/processing/EchoSpectra.h"

#include <deque>

namespace qivmme::audio {

/// Tells an echo that is no more, as when headphones have been plugged in, from one that has moved by a little. Such a
/// one still fills the parts of the spectrum in which the far end sounds on, so the near end can't be quieter there.
class EchoAbsence {
public:
    void look(const EchoSpectra& spectra);
    void restart() {
        _evidence = 0;
        _leastHeard = std::numeric_limits<float>::max();
    }
    bool isCertain() const;

private:
    /// How far the echo may have moved, to both sides.
    static constexpr size_t ReachFrames = 6;
    /// Up to 5 kHz, where the echo is heard.
    static constexpr size_t EndBin = 160;
    using Powers = std::array<float, EndBin>;

    // The newest last. The microphone's sound waits for the end of the echo's reach.
    std::deque<Powers> _echo;
    std::deque<Powers> _heard;
    /// In bins.
    float _evidence = 0;
    float _leastHeard = std::numeric_limits<float>::max();
};

} // namespace qivmme::audio
