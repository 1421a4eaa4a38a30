#pragma once

#include "rtc/media/audio/processing/EchoPhases.h"

namespace qivmme::audio {

/// Tells whether the microphone holds anything but the echo: what is left of it, where that is more than the filter is
/// likely to leave.
class NearEnd {
public:
    void look(const EchoSpectra& spectra, const EchoFilter& filter, const EchoPhases& phases);

    bool talks() const { return _talks; }

private:
    /// The echo's, with its ringing.
    EchoSpectra::Powers _echo{};
    int _frames = 0;
    bool _talks = false;
    int _framesToRemember = 0;
};

} // namespace qivmme::audio
