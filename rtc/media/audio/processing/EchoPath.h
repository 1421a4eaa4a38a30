#pragma once

#include "rtc/media/audio/processing/EchoAbsence.h"
#include "rtc/media/audio/processing/EchoLoudness.h"
#include "rtc/media/audio/processing/EchoPhases.h"

namespace qivmme::audio {

/// An echo that has been found: where it comes from, the filter that learns its path, and what that filter's
/// predictions have shown. All this is made and forgotten together, so that no prediction of one path ever speaks for
/// another.
struct EchoPath {
    struct Place {
        /// The microphone's sample n is filtered with the speaker's sample n + lag, which is `lead` newer than the
        /// source of its echo.
        double lag = 0;
        int64_t lead = 0;
        /// The microphone's position when the echo was last found elsewhere.
        int64_t since = 0;

        int64_t echoLag() const { return std::llround(lag) - lead; }
    };

    EchoPath(const Place& where, float mostCoupling) : place(where), learntSince(where.since) {
        filter.reset(mostCoupling);
    }

    Place place;
    /// The microphone's position when the path began to be learnt.
    int64_t learntSince;
    /// The microphone's position when the echo was last as predicted.
    int64_t rightUntil = 0;
    EchoFilter filter;
    /// How much louder the echo may be than what was played. It is known once the path has been shown right.
    std::optional<float> couplingDb;
    /// Where the echo that the path makes was last looked for with success.
    std::optional<double> foundLag;

    /// What was predicted of late, and how much of that comes from the speaker's distortion.
    EchoSpectra::Sound echo;
    EchoSpectra::Sound distortion;
    EchoPhases phases;
    EchoLoudness loudness;
    EchoAbsence absence;
};

} // namespace qivmme::audio
