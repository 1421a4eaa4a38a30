#pragma once

#include "rtc/media/video/receive/FrameBuffer.h"

namespace qivmme {

/// Decides when a receiver asks for a key frame: once its stream is stuck and no repair is to be expected any more, and
/// then once a second.
class KeyFrameWish {
public:
    /// True when it is to be asked for now.
    bool take(const FrameBuffer& frames, std::optional<int> rttMs, int64_t nowMs) {
        if ((_askedMs && nowMs - *_askedMs < IntervalMs) || !frames.needsKeyFrame(patienceMs(rttMs), nowMs))
            return false;
        _askedMs = nowMs;
        return true;
    }

private:
    static constexpr int64_t IntervalMs = 1000;

    /// How long a stuck stream waits for a repair: two round trips and a little.
    static int patienceMs(std::optional<int> rttMs) { return 100 + 2 * std::min(rttMs.value_or(100), 450); }

    std::optional<int64_t> _askedMs;
};

} // namespace qivmme
