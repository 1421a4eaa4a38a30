#pragma once

#include <cstdint>

namespace qivmme {

/// The counts run from the channel's creation.
struct JitterStatistics {
    int bufferedMs = 0;
    int targetMs = 0; ///< what the buffer adds to the delay of the quickest packets
    uint64_t packetsPlayed = 0;
    uint64_t packetsDiscarded = 0; ///< late, or beyond the buffer's size
    uint64_t packetsRecovered = 0; ///< from RED or the codec's own protection
    uint64_t concealedMs = 0;
    uint64_t stretchedMs = 0;
    uint64_t compressedMs = 0;
};

/// How a channel's jitter buffer fares.
class VoENetEqStats {
public:
    virtual ~VoENetEqStats() = default;
    virtual int GetJitterStatistics(int channel, JitterStatistics& statistics) = 0;
};

} // namespace qivmme
