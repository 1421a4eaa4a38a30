#pragma once

#include <cstdint>
#include <deque>
#include <optional>

namespace qivmme {

/// The packet loss of the last ten seconds, from samples of a receiver's cumulative counters. It is given the time, in
/// milliseconds of whatever clock its owner likes, and has no lock.
class LostRecorder {
public:
    static constexpr int WindowMs = 10'000;

    /// With a `traceId` every query is written to the engine's trace.
    explicit LostRecorder(std::optional<int> traceId = std::nullopt) : _traceId(traceId) {}

    /// Also drops the samples that have left the window; nothing else does.
    void Add(uint32_t cumulativeLost, uint32_t extendedHighestSeq, int64_t nowMs);
    /// Between the oldest sample and the newest; 0 with fewer than two.
    uint32_t LossPercent() const;
    void Clear() { _samples.clear(); }

private:
    struct Sample {
        int64_t timeMs;
        uint32_t lost;
        uint32_t highestSeq;
    };

    std::optional<int> _traceId;
    std::deque<Sample> _samples;
};

} // namespace qivmme
