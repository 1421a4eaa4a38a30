#pragma once

#include "rtc/src/client/qod/WaitingTime.h"

namespace rtc::qod {

/// Tells a link that has become narrow both ways from one whose way in alone is full, as by somebody's download. There
/// our own reports still arrive at once, and nothing is gained by sending less.
class JamVerdict {
public:
    /// The peer tells that one of our reports has arrived. `sent` is when that went out, and `fullSince` since when the
    /// way in has been full, if it is. Only the differences between transit times count.
    void onArrival(Ms transit, Ms sent, std::optional<Ms> fullSince, Ms now);
    /// Call it often.
    Jam judge(bool isWayInJammed, Ms now);

private:
    WaitingTime _waitingTime;
    bool _isWayOutFull = false;
    /// When we last heard that the way out was free while the way in was full.
    std::optional<Ms> _lastFree;
    std::optional<Ms> _possibleSince;
};

} // namespace rtc::qod
