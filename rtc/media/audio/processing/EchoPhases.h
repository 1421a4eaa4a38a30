#pragma once

#include "rtc/media/audio/processing/EchoSpectra.h"

namespace qivmme::audio {

/// Tells whether the microphone holds the echo that was predicted. Where the echo is the loudest sound its phases are
/// as predicted, whereas those of the near end, and of an echo that has moved, are random. By loudness alone these two
/// could not be told apart.
class EchoPhases {
public:
    EchoPhases() { restart(); }

    void look(const EchoSpectra& spectra);
    /// For an echo that is predicted in another way from now on.
    void restart();

    /// Whether the echo is where it was predicted. After a pause of the far end that has to be shown anew.
    bool hold() const { return _trust > 0; }
    /// Whether an echo that should be heard isn't there.
    bool fail() const { return !hold() && _quietFrames == 0; }

    /// Whether an echo should be heard now.
    bool areExpected() const { return _quietFrames == 0; }
    /// How well the phases agree now: 1 for the same, and 0 for any.
    float agreement() const { return _agreement; }

private:
    float _agreement = 0;
    /// Grows with each frame whose phases agree and shrinks with the others, within narrow limits.
    float _trust;
    int _quietFrames = 0;
};

} // namespace qivmme::audio
