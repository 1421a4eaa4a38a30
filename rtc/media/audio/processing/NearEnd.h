#pragma once

#include "rtc/media/audio/processing/EchoPhases.h"

namespace qivmme::audio {

/// Tells whether the microphone holds anything but the echo: what is left of it, where that is more than the echo's
/// likely rest. How much of an echo stays is learnt, since a speaker that distorts and a room that rings for long leave
/// more of it.
class NearEnd {
public:
    NearEnd();

    /// `overloaded` says that the microphone was: that distorts a loud echo, of which then much is left.
    void look(const EchoSpectra& spectra, const EchoFilter& filter, const EchoPhases& phases, bool overloaded);

    bool talks() const { return _talks; }
    /// Whether what may have passed for his first word is an echo that has become louder.
    bool beganAsEcho() const { return _beganAsEcho; }
    /// What is left of the microphone's sound without the predicted echo, and how much of that is likely to be echo.
    const EchoSpectra::Powers& left() const { return _left; }
    const EchoSpectra::Powers& rest() const { return _rest; }

private:
    struct Found {
        int bins = 0;
        /// Of all that is left.
        float share = 0;
        float power = 0;
    };

    void followEcho(const EchoSpectra& spectra);
    Found findNearEnd(const EchoSpectra& spectra, const EchoFilter& filter, float loudness);
    void learnRest();

    /// The echo, with its ringing and with what a speaker's distortion spreads over all bins.
    EchoSpectra::Powers _echo{};
    EchoSpectra::Powers _ringing{};
    /// Means of that and of what was left of it.
    EchoSpectra::Powers _usualEcho;
    EchoSpectra::Powers _usualRest;

    EchoSpectra::Powers _left{};
    EchoSpectra::Powers _rest{};

    /// The bins of the frames in a row in which he seemed to talk.
    int _evidence = 0;
    bool _talks = false;
    int _framesToRemember = 0;
    int _framesSinceOnset = 0;
    bool _beganAsEcho = false;
    int _louderFrames = 0;
};

} // namespace qivmme::audio
