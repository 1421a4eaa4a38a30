#pragma once

#include "rtc/src/toolbox/BadLink.h"
#include "rtc/src/toolbox/SecureRandom.h"

#include <chrono>
#include <cstdint>
#include <optional>
#include <random>

namespace peers {

/// What is wrong with one direction of a link.
struct LinkFaults {
    /// The share of the packets that is lost, from 0 to 1. At 1 the link is out.
    double loss = 0;
    std::chrono::milliseconds delay{0};
    /// In bit/s, with the IP and UDP headers; 0 means no limit. A datagram that would queue for 300 ms is dropped.
    uint32_t rate = 0;
    /// No UDP passes, but TCP does.
    bool blocksDatagrams = false;
    /// So many datagrams of each of the client's ports pass, and then no more; 0 means no limit.
    size_t firstDatagrams = 0;
    /// In bytes, with the IP and UDP headers; 0 means no limit. Larger datagrams vanish without a word, as in a tunnel,
    /// and TCP sends smaller segments.
    size_t largestPacket = 0;
};

/// One direction of a link: it tells when a packet arrives, if it does.
class Way {
public:
    using Time = std::chrono::steady_clock::time_point;

    void setFaults(const LinkFaults& faults) { _faults = faults; }
    bool blocksAfter(size_t datagrams) const {
        return _faults.firstDatagrams > 0 && datagrams >= _faults.firstDatagrams;
    }
    bool isOut() const { return _faults.loss >= 1; }

    std::optional<Time> carryDatagram(size_t size, Time now);
    /// A piece of a TCP stream is never lost, but late by the repetitions that it needs.
    Time carrySegment(size_t size, Time now);
    size_t longestSegment() const;

private:
    rtc::LinkConditions conditions() const;

    LinkFaults _faults;
    rtc::BadLink _link;
    std::mt19937 _random{rtc::secureRandom<uint32_t>()};
};

} // namespace peers
