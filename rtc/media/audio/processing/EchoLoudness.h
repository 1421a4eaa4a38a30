#pragma once

#include "rtc/media/audio/processing/EchoSpectra.h"

#include <optional>

namespace qivmme::audio {

/// Notices that the echo is as predicted but for its loudness, as after a volume key has been pressed.
class EchoLoudness {
public:
    void look(const EchoSpectra& spectra);
    void restart() { *this = {}; }

    /// How much louder the echo is than predicted, once that is certain and worth correcting.
    std::optional<float> change() const;

private:
    // Sums that fade.
    float _common = 0;
    float _heard = 0;
    float _echo = 0;
    int _frames = 0;
};

} // namespace qivmme::audio
