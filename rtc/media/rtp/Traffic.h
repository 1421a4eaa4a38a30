#pragma once

#include "rtc/src/toolbox/RateWindow.h"

namespace qivmme::rtp {

struct Counters {
    uint32_t packets = 0;
    /// Without the fixed 12 bytes of an RTP header.
    uint64_t bytes = 0;

    Counters operator+(const Counters& other) const { return {packets + other.packets, bytes + other.bytes}; }
};

/// Counts packets of one kind, and measures their rate over the last second.
class Traffic {
public:
    void add(size_t bytes, int64_t nowMs) {
        _counters = _counters + Counters{1, bytes};
        _bits.add(static_cast<int64_t>(bytes) * 8, std::chrono::milliseconds(nowMs));
        _packets.add(1, std::chrono::milliseconds(nowMs));
    }

    Counters counters() const { return _counters; }
    uint32_t bitRate(int64_t nowMs) const { return static_cast<uint32_t>(_bits.sum(std::chrono::milliseconds(nowMs))); }
    uint32_t packetRate(int64_t nowMs) const {
        return static_cast<uint32_t>(_packets.sum(std::chrono::milliseconds(nowMs)));
    }

private:
    Counters _counters;
    rtc::RateWindow _bits;
    rtc::RateWindow _packets;
};

} // namespace qivmme::rtp
