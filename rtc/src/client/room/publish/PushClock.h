#pragma once

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <array>

namespace vyx {

/// Turns the 90 kHz time stamps of a push's sound and picture into milliseconds since it began. The two engines count
/// from different starts, so each track's first stamp is pinned to the moment at which it came.
class PushClock {
public:
    uint32_t relativeMs(bool isVideo, uint32_t timestamp, int64_t nowMs) {
        Track& track = _tracks[isVideo];
        const int64_t ms = track.stamps.unwrap(timestamp) / TicksPerMs;
        _startMs = _startMs.value_or(nowMs);
        track.offsetMs = track.offsetMs.value_or(nowMs - *_startMs - ms);
        return uint32_t(std::max<int64_t>(ms + *track.offsetMs, 0));
    }

    static constexpr int64_t TicksPerMs = 90;

private:
    struct Track {
        rtc::Unwrapper<uint32_t> stamps;
        std::optional<int64_t> offsetMs;
    };

    std::optional<int64_t> _startMs;
    std::array<Track, 2> _tracks;
};

} // namespace vyx
