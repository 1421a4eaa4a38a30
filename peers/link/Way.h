#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <random>

namespace peers {

/// What is wrong with a link, in each of its two directions alike.
struct LinkFaults {
    /// The share of the packets that is lost, from 0 to 1. At 1 the link is out.
    double loss = 0;
    std::chrono::milliseconds delay{0};
    /// In bit/s, with the IP and UDP headers; 0 means no limit. A datagram that would queue for 300 ms is dropped.
    uint32_t rate = 0;

    bool isOut() const { return loss >= 1; }
};

/// One direction of a link: it tells when a packet arrives, if it does.
class Way {
public:
    using Time = std::chrono::steady_clock::time_point;

    std::optional<Time> carryDatagram(size_t size, const LinkFaults& faults, Time now);
    /// A piece of a TCP stream is never lost, but late by the repetitions that it needs.
    Time carrySegment(size_t size, const LinkFaults& faults, Time now);

private:
    Time transmit(size_t size, const LinkFaults& faults, Time now);
    bool loses(const LinkFaults& faults) { return std::bernoulli_distribution(faults.loss)(_random); }

    Time _busyUntil{};
    std::mt19937 _random{std::random_device()()};
};

} // namespace peers
