#pragma once

#include "rtc/external/src/Mpath/PathReceiver.h"

namespace Mpath {

/// The traffic of one path in both directions, from `addPath` on.
struct MpathChannel {
    Common::String name;
    PathReceiver receiver;
    long long bytesSent = 0;
    long long bytesRecorded = 0;       ///< `bytesSent` at the record's last line
    std::optional<unsigned> dataTicks; ///< when data last arrived
};

/// One direction of a path, as last reported.
struct PathQuality {
    bool valid = false;
    int delayMs = -1;
    int loss = -1; ///< in percent
};

/// All that a selector knows of one path.
struct Path {
    std::optional<MpathChannel> channel;
    bool hasBeenHeard = false; ///< by the peer, as it has reported, on this channel or an earlier one
    unsigned nextSequence = 0;
    double weight = 1;
    double score = 0;
    PathQuality sending; ///< its delay is what comes on top of the base delay
    PathQuality receiving;

    /// -1 without a valid report.
    int sendDelay(double baseDelay) const { return sending.valid ? int(baseDelay) + sending.delayMs : -1; }
    int recvDelay() const { return receiving.valid ? receiving.delayMs : -1; }
};

using Paths = std::array<Path, PathCount>;

} // namespace Mpath
