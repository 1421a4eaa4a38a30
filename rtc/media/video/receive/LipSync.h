#pragma once

#include "rtc/media/api/VoEVideoSync.h"
#include "rtc/media/rtp/Session.h"
#include "rtc/media/video/send/EncodedFrame.h"
#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>

namespace qivmme {

/// Whichever of sound and picture is early waits for the other, within limits beyond which talking suffers more.
struct LipSync {
    static constexpr int64_t MaxVideoDelayMs = 1000;
    static constexpr int64_t MaxAudioDelayMs = 500;

    int videoDelayMs = 0;
    int minimumAudioDelayMs = 0;

    /// `sound` is being heard at `nowMs` and has its sender's time. The frame with `timestamp` could be shown at
    /// `scheduledMs`.
    static LipSync between(const PlayoutPosition& sound, int64_t nowMs, const rtp::SenderClock& videoClock,
                           uint32_t timestamp, int64_t scheduledMs) {
        const int64_t capturedMs =
            videoClock.ntpMs + rtc::wrappingDistance(timestamp, videoClock.rtpTime) / (VideoClockRate / 1000);
        const int64_t pictureLateMs = (scheduledMs - capturedMs) - (nowMs - *sound.senderNtpMs);
        return {static_cast<int>(std::clamp<int64_t>(-pictureLateMs, 0, MaxVideoDelayMs)),
                static_cast<int>(std::clamp<int64_t>(sound.delayMs + pictureLateMs, 0, MaxAudioDelayMs))};
    }
};

} // namespace qivmme
