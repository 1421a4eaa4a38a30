#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <array>
#include <limits>

namespace rtc::qod {

/// Where all packets wait for so long, the queue is full.
constexpr Ms FullQueueMs = 100;

/// How long packets wait in queues: by how much longer each is under way than the quickest of the last 10 to 20 s. So
/// the two clocks may differ.
class WaitingTime {
public:
    Ms of(Ms transit, Ms now);

private:
    static constexpr Ms Unknown = std::numeric_limits<Ms>::max();

    /// The least transit times of this and of the last period, the newest first.
    std::array<Ms, 2> _least{Unknown, Unknown};
    Ms _periodStart = 0;
};

} // namespace rtc::qod
