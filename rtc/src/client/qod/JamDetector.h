#pragma once

#include "rtc/src/client/qod/WaitingTime.h"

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
    /// Since when all packets have waited in a full queue, if they do.
    std::optional<Ms> fullSince() const { return _fullSince; }

private:
    std::optional<Ms> _lastReport;
    std::optional<Ms> _lastJam;
    WaitingTime _waitingTime;
    Ms _lastPacket = 0;
    std::optional<Ms> _fullSince;
};

} // namespace rtc::qod
