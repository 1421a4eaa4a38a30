#pragma once

#include "rtc/media/rate/LostRecorder.h"

namespace qivmme {

/// Estimates the bandwidth from the peer to us from the packets of a received audio stream: when their transit time
/// keeps growing, a queue is filling. The estimate goes back to the peer in a header extension. It is given the time
/// and has no lock.
class ReceiveBandwidthEstimator {
public:
    /// What the RTP receiver knows when a packet arrives.
    struct Reception {
        uint32_t bitRate = 0;
        uint32_t packetRate = 0;
        /// 0 when unknown.
        uint16_t rttMs = 0;
    };

    struct Estimate {
        uint32_t bps = 0;
        /// In 1/256.
        uint8_t loss = 0;

        bool operator==(const Estimate&) const = default;
    };

    /// `losses` is the receiver's own recorder, and must outlive this.
    ReceiveBandwidthEstimator(int traceId, const LostRecorder& losses) : _traceId(traceId), _losses(losses) {}

    /// For every packet that arrives in order with a new time stamp, from the second on. `tTsDiff` is how many
    /// milliseconds longer it took than the one before. Gives an estimate about once a second, and after a late packet.
    std::optional<Estimate> UpdateOnPacket(int tTsDiff, const Reception& reception, int64_t nowMs);

private:
    enum class Usage { Normal, Overusing, Underusing };

    std::optional<double> cutForLatePacket(int tTsDiff);
    void trackUsage(int tTsDiff, int64_t ticks);
    void noteOveruse(uint32_t incoming);
    void revise(uint32_t incoming, uint32_t lossPercent, uint16_t rttMs, int64_t silenceMs);

    const int _traceId;
    const LostRecorder& _losses;

    int _warmupPackets = 20;
    float _offsetFilter = 0;
    float _jitterFilter = 0;
    Usage _usageState = Usage::Normal;
    /// These two count ticks of 20 ms: how long the state has lasted, and the pause after a late packet.
    int64_t _stateTicks = 0;
    int64_t _holdOff = 0;
    uint32_t _estimate = 0;
    uint32_t _avgOveruseRate = 0;
    std::optional<int64_t> _lastUpdateTime;
    std::optional<int64_t> _lastPacketTime;
};

} // namespace qivmme
