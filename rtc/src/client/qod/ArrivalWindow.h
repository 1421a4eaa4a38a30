#pragma once

#include "rtc/src/client/qod/QodTypes.h"

namespace rtc::qod {

/// When each of the 512 newest sequence numbers arrived, and so which of them are missing.
class ArrivalWindow {
public:
    /// `seq` becomes the highest.
    void advanceTo(uint16_t seq, Ms now);
    /// For a packet at or behind the highest.
    void fill(uint16_t seq, Ms now);

    /// The gaps behind the newest packet that is older than `historyTime`, the oldest first. The list is given only
    /// when it ends in a gap that is newer than that of the list before.
    std::vector<uint16_t> takeNackList(Ms historyTime, Ms now);

private:
    static constexpr uint16_t Size = 512;

    std::optional<Ms>& behindHighest(uint16_t distance) { return _arrivals[uint16_t(_highest - distance) % Size]; }

    std::array<std::optional<Ms>, Size> _arrivals;
    uint16_t _highest = 0;
    std::optional<uint16_t> _newestAskedFor;
};

} // namespace rtc::qod
