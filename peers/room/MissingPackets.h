#pragma once

#include "rtc/src/toolbox/Sequence.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <map>
#include <vector>

namespace peers {

/// Which of a member's packets the server asks for again, and when. A packet that the server misses is missed by all,
/// so it asks at once and keeps asking. A client, by contrast, asks a second time only when yet another is lost.
class MissingPackets {
public:
    /// Gives how many packets it has overtaken; nothing for one that is not the newest.
    std::optional<int> onArrival(uint16_t seq);
    /// The oldest first. Call it after each arrival, and often.
    std::vector<uint16_t> takeDue();

private:
    rtc::Unwrapper<uint16_t> _numbers;
    /// With the time since each was missed.
    std::map<int64_t, rtc::Stopwatch> _missing;
    rtc::Stopwatch _sinceAsked;
};

} // namespace peers
