#pragma once

#include "rtc/media/api/Transport.h"

#include <optional>
#include <queue>
#include <random>

namespace qivmme::rtp {

/// Decides what a bad network does to each packet. It is given the time, and holds no packets itself.
class ImpairedLink {
public:
    ImpairedLink(const LinkLimits& limits, uint32_t seed) : _limits(limits), _random(seed) {}

    /// When a packet that is sent now arrives; none when it is lost, or finds the queue full.
    std::optional<int64_t> arrivalMs(size_t bytes, int64_t nowMs);

private:
    bool chance(uint32_t percent) { return _random() % 100 < percent; }

    LinkLimits _limits;
    std::minstd_rand _random;
    /// When each of the packets that wait for the line will have passed it.
    std::queue<double> _queue;
    int64_t _lastArrivalMs = 0;
};

} // namespace qivmme::rtp
