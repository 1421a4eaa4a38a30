#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <deque>

namespace rtc::qod {

/// The bit rate over the last two seconds, measured from the oldest packet within them. Both ends of a link base their
/// estimates on this very measure, which is why it is not a RateWindow.
class BitrateStats {
public:
    void Add(size_t bytes, Ms now);
    uint32_t Rate(Ms now);

private:
    struct Record {
        Ms time;
        size_t bytes;
    };

    void prune(Ms now);

    /// At most one for each millisecond.
    std::deque<Record> _records;
    size_t _sum = 0;
};

} // namespace rtc::qod
