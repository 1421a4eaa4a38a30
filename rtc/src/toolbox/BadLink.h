#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <random>

namespace rtc {

/// What a simulated link does to packets that go one way.
struct LinkConditions {
    /// The share of the packets that is lost, from 0 to 1. They have taken their time on the link before.
    double loss = 0;
    int delayMs = 0;
    /// In bit/s; 0 means no limit.
    uint32_t rate = 0;
    /// A datagram that would have to wait longer for those before it is dropped.
    int queueMs = 300;
    /// The link stands still for so long every so often.
    int stallMs = 0;
    int stallIntervalMs = 0;
};

/// One direction of a simulated link. It tells when a packet arrives; the packets themselves, the time and the random
/// numbers are its caller's. The conditions may be others for each packet.
class BadLink {
public:
    /// Of IPv4 and UDP.
    static constexpr size_t HeaderBytes = 28;

    /// When a datagram that is sent now arrives; none when it is lost, or finds the queue full. Its headers are added
    /// here.
    template <class Random>
    std::optional<double> arrivalMs(size_t datagramBytes, double nowMs, const LinkConditions& conditions,
                                    Random& random) {
        if (_freeMs > nowMs + conditions.queueMs)
            return {};
        const double arrival = certainArrivalMs(datagramBytes + HeaderBytes, nowMs, conditions);
        return std::bernoulli_distribution(conditions.loss)(random) ? std::nullopt : std::optional(arrival);
    }

    /// The same for a packet that is neither lost nor dropped, and whose size includes all headers.
    double certainArrivalMs(size_t packetBytes, double nowMs, const LinkConditions& conditions) {
        _freeMs = std::max(_freeMs, nowMs);
        if (conditions.rate > 0)
            _freeMs += 8000.0 * double(packetBytes) / conditions.rate;
        if (conditions.stallIntervalMs > 0)
            _freeMs += std::max(conditions.stallMs - std::fmod(_freeMs, conditions.stallIntervalMs), 0.);
        return _freeMs + conditions.delayMs;
    }

private:
    double _freeMs = 0;
};

} // namespace rtc
