#pragma once

#include <cstdint>
#include <deque>

namespace qivmme {

/// Decides when a frame is shown, so that motion is as even as it was captured: just late enough for nine of ten recent
/// frames to have been in time. On a steady path that adds next to nothing. While many packets come by a repair, it
/// waits for those too, but not so long that the picture would be behind a room's sound.
class PlayoutClock {
public:
    static constexpr int64_t MaxWaitMs = 250;
    static constexpr int64_t MaxRepairWaitMs = 110;

    /// For each frame as it becomes whole. `captureMs` is on the sender's clock, the result on ours.
    int64_t schedule(int64_t captureMs, int64_t nowMs);
    /// For a packet that comes after one of a later frame, also when its frame has been given up.
    void addRepair(int64_t captureMs, int64_t nowMs);

private:
    struct Repair {
        int64_t arrivalMs;
        int64_t transitMs;
    };

    /// How much later than its capture each recent frame arrived, the difference of the clocks included.
    std::deque<int64_t> _transits;
    std::deque<Repair> _repairs;
};

} // namespace qivmme
