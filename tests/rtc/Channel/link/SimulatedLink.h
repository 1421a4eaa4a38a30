#pragma once

#include "Common/Stream.h"
#include "rtc/src/toolbox/BadLink.h"

#include <functional>
#include <map>
#include <random>

namespace support {

/// One direction of a bad network, on the stack's clock. The same seed gives the same fates.
class SimulatedLink {
public:
    struct Conditions {
        double loss = 0;        ///< the share of datagrams that vanish
        double duplication = 0; ///< the share that arrive twice
        int delayMs = 0;
        int jitterMs = 0;  ///< each datagram takes up to this much longer, which reorders them
        uint32_t rate = 0; ///< in bit/s; 0 is unlimited
        int queueMs = 500; ///< a datagram that would wait longer for the bandwidth is dropped
    };

    SimulatedLink(const Conditions& conditions, unsigned seed) : conditions(conditions), _random(seed) {}

    void send(const Common::Stream& datagram);
    /// Hands over what has arrived by now.
    void deliver(const std::function<void(const Common::Stream&)>& receive);

    /// May be changed at any time.
    Conditions conditions;

private:
    std::mt19937 _random;
    rtc::BadLink _link;
    /// By the time of arrival, in milliseconds.
    std::multimap<double, Common::Stream> _underWay;
};

} // namespace support
