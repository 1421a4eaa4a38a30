#pragma once

#include "rtc/src/util/Json.h"
#include "tests/support/sound/Sound.h"

/// The machine's steady clock, which the members use too.
double steadyMs();

/// What one member has seen and heard of the other in a span of time.
struct Impression {
    struct Picture {
        double shownMs = 0;
        double ageMs = 0;
    };

    double fromMs = 0;
    double toMs = 0;
    std::vector<Picture> pictures{};
    /// Of the last picture.
    int64_t width = 0;

    support::Sound sound{};
    double soundStartMs = 0;
    /// When the other first spoke the beginning of his voice, which he repeats.
    double voiceStartMs = 0;
    int64_t soundPackets = 0;
    int64_t concealedMs = 0;

    double framesPerSecond() const;
    /// The share of the time that lies in gaps of more than 200 ms between pictures.
    double frozenPercent() const;
    double concealedPercent() const;
    std::vector<double> pictureDelaysMs() const;
    /// One for each half second in which the other spoke.
    std::vector<double> soundDelaysMs(support::SoundSpan voice) const;
};
