#pragma once

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vyx {

/// Turns the 90 kHz time stamps of a push's sound and picture into milliseconds since it began. The two engines count
/// from different starts, so each track's first stamp is pinned to the moment at which it came. The sound's stamps go
/// by the sound card's clock, which runs away from the picture's and has gaps, so they are kept in step with the
/// arrivals.
class PushClock {
public:
    uint32_t relativeMs(bool isVideo, uint32_t timestamp, int64_t nowMs) {
        Track& track = _tracks[isVideo];
        const int64_t ms = track.stamps.unwrap(timestamp) / TicksPerMs;
        _startMs = _startMs.value_or(nowMs);
        const int64_t elapsedMs = nowMs - *_startMs;
        track.offsetMs = track.offsetMs.value_or(double(elapsedMs - ms));
        if (!isVideo)
            *track.offsetMs += (double(elapsedMs - ms) - *track.offsetMs) / Smoothing;
        return uint32_t(std::max<int64_t>(ms + std::llround(*track.offsetMs), 0));
    }

    static constexpr int64_t TicksPerMs = 90;

private:
    /// In frames of 32 ms: the time stamps fall into step within some seconds, and never run backwards.
    static constexpr double Smoothing = 256;

    struct Track {
        rtc::Unwrapper<uint32_t> stamps;
        std::optional<double> offsetMs;
    };

    std::optional<int64_t> _startMs;
    std::array<Track, 2> _tracks;
};

} // namespace vyx
