#pragma once

#include "rtc/media/audio/processing/EchoPhases.h"

#include <optional>

namespace qivmme::audio {

/// Tells whether the microphone holds anything but the echo: what is left of it, where that is more than the echo's
/// likely rest. How much of an echo stays is learnt, since a speaker that distorts and a room that rings for long leave
/// more of it.
class NearEnd {
public:
    enum class Verdict {
        Silent,     ///< all that is left may be the echo's rest
        LouderEcho, ///< so may what has just passed for his first word: the echo has become louder
        Talks,
    };

    NearEnd();

    void look(const EchoSpectra& spectra, const EchoFilter& filter, const EchoPhases& phases);

    Verdict verdict() const { return _verdict; }
    /// What is left of the microphone's sound without the predicted echo, and how much of that is likely to be echo.
    const EchoSpectra::Powers& left() const { return _left; }
    const EchoSpectra::Powers& rest() const { return _rest; }

private:
    /// Why more may be left than the echo's likely rest.
    enum class Cause {
        None,
        Overload, ///< the microphone was overloaded, which distorts a loud echo
        Loudness, ///< the echo is louder than predicted, and the path's loudness is about to be put right
        Unclear,  ///< the echo may have jumped
        NearEnd,
    };
    struct Rest {
        /// Those that hold clearly more than the echo's likely rest.
        int bins = 0;
        /// Of all that is left.
        float share = 0;
        float power = 0;
    };
    /// He has talked within the last second, so that he may well be going on.
    struct Presence {
        int framesSinceOnset = 0;
        int framesSinceWord = 0;
    };

    void followEcho(const EchoSpectra& spectra);
    Rest findRest(const EchoSpectra& spectra, const EchoFilter& filter, float loudness);
    void learnRest();
    Cause causeOf(const Rest& rest, const EchoSpectra& spectra, const EchoPhases& phases, bool isLouder) const;
    void conclude(Cause cause, int bins, bool isLouder);

    /// The echo, with its ringing and with what a speaker's distortion spreads over all bins.
    EchoSpectra::Powers _echo{};
    EchoSpectra::Powers _ringing{};
    /// Means of that and of what was left of it.
    EchoSpectra::Powers _usualEcho;
    EchoSpectra::Powers _usualRest;

    EchoSpectra::Powers _left{};
    EchoSpectra::Powers _rest{};

    Verdict _verdict = Verdict::Silent;
    std::optional<Presence> _presence;
    /// The bins of the frames in a row in which he seemed to talk.
    int _evidence = 0;
};

} // namespace qivmme::audio
