#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <array>
#include <limits>

namespace rtc::qod {

/// Notices that a link has suddenly become much narrower in both directions. The reports that would say so are then
/// lost in the peer's full queue, but that queue itself shows: what still arrives is late.
class JamDetector {
public:
    void onReport(Ms now) { _lastReport = now; }
    /// For each new packet. Only the differences between transit times count, so the two clocks may differ.
    void onPacket(Ms transit, Ms now);
    /// Call it often. A jam ends a while after reports have come back.
    bool isJammed(Ms now);

private:
    static constexpr Ms Unknown = std::numeric_limits<Ms>::max();

    std::optional<Ms> _lastReport;
    std::optional<Ms> _lastJam;
    /// The least transit times of this and of the last period, the newest first.
    std::array<Ms, 2> _least{Unknown, Unknown};
    Ms _periodStart = 0;
    Ms _lastPacket = 0;
    /// Since when all packets have waited in a full queue.
    std::optional<Ms> _fullSince;
};

} // namespace rtc::qod
