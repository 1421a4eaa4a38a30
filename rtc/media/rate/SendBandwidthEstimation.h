#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

namespace qivmme {

/// How good a path of this bandwidth is: 1 (very bad) to 5.
constexpr int networkLevel(uint32_t bps) {
    return bps <= 50'000 ? 1 : bps <= 100'000 ? 2 : bps <= 200'000 ? 3 : bps <= 400'000 ? 4 : 5;
}

/// Decides the bit rate at which one RTP stream is sent, from the configured limits, the bandwidth that the peer
/// reports, and the loss and round trip of its receiver reports. Rates are in bit/s unless named otherwise, and a loss
/// is in 1/256. It is given the time; any thread may call.
class SendBandwidthEstimation {
public:
    /// A new rate, with what the send optimizer needs beside it.
    struct Update {
        uint32_t rate = 0;
        uint8_t loss = 0;
        uint16_t rttMs = 0;

        bool operator==(const Update&) const = default;
    };

    /// Gets the network level of the sending direction, 1 (very bad) to 5, at most once a second and with no lock held.
    using LevelListener = std::function<void(int level)>;

    explicit SendBandwidthEstimation(int traceId, LevelListener onLevel = {})
        : _traceId(traceId), _onLevel(std::move(onLevel)) {}

    /// Nothing is estimated until a start rate is given. A maximum of 0 means none.
    void SetSendBitrate(uint32_t startBps, uint16_t minKbps, uint16_t maxKbps);

    /// The peer's TMMBR or estimated maximum. It lowers the rate at once, and caps it from now on.
    std::optional<Update> UpdateReceivedEstimate(uint32_t kbps, int64_t nowMs);
    /// A receiver report about the stream. `sentBps` is what is being sent, FEC and repeats included.
    std::optional<Update> UpdateLossReport(uint32_t extendedHighestSeq, uint32_t sentBps, uint16_t rttMs, uint8_t loss,
                                           int64_t nowMs);

    /// In kbit/s.
    std::optional<uint32_t> AvailableBandwidth() const;
    /// Gives the new rate.
    std::optional<uint32_t> HalveRate();

private:
    std::optional<int> takeEstimate(uint32_t bps, int64_t nowMs);
    std::optional<Update> lowerToEstimate();
    uint8_t averageLoss(uint32_t extendedHighestSeq, uint8_t loss, int64_t nowMs);
    uint32_t ShapeRate(uint8_t loss, uint16_t rttMs, uint32_t sentBps, int64_t nowMs);
    uint32_t liftedToMinimum(uint32_t rate) const;

    const int _traceId;
    const LevelListener _onLevel;

    mutable std::mutex _mutex;
    /// 0 while estimation is off.
    uint32_t _rate = 0;
    uint32_t _minRate = 0;
    uint32_t _maxRate = 0;

    /// 0 until the peer has told one.
    uint32_t _receivedEstimate = 0;
    /// Until the peer's estimate has risen once it only shows how little we have sent so far.
    bool _notYetRisen = true;
    std::optional<int64_t> _lastLevelTime;

    uint8_t _lastLoss = 0;
    uint16_t _lastRtt = 0;
    uint32_t _lastExtendedHighestSeq = 0;
    bool _lastReportAllLost = false;
    int64_t _accumulatedLostQ8 = 0;
    int64_t _accumulatedExpected = 0;
    int64_t _lastAveragingTime = 0;
    uint8_t _averagedLoss = 0;

    /// The loss that the path has anyway. Only what exceeds it counts as congestion.
    double _smoothedLoss = 0;
    int64_t _lastShapeTime = 0;
    int64_t _shapingTime = 0;
};

} // namespace qivmme
