#include "rtc/media/rate/RateAllowance.h"
#include "rtc/media/rate/ReceiveBandwidthEstimator.h"
#include "rtc/media/rate/SendBandwidthEstimation.h"
#include "rtc/src/toolbox/BadLink.h"
#include "rtc/src/toolbox/RateWindow.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/rate/Steered.h"

#include <gtest/gtest.h>

namespace qivmme {
namespace {

constexpr EncodeSize FullSize{1280, 720};
constexpr int CameraFrameMs = 33;
constexpr int PacketBytes = 1200;
constexpr int PathDelayMs = 25;
constexpr int QueueMs = 600;

/// A sender with the real estimators and optimizer, a bottleneck with a drop-tail queue, and a receiver that reports
/// once a second. The encoder makes frames of just the size it is told.
class Loop {
public:
    struct Outcome {
        double sentKbps = 0;
        double lossPercent = 0;
    };

    explicit Loop(bool peerEstimates) : _peerEstimates(peerEstimates) {
        encoder.size = FullSize;
        encoder.setRates(500, 30);
        _estimation.SetSendBitrate(500'000, 50, 1800);
        _optimizer.SetEncodingData({SendCodecType::H264, 1800, 50, 30, 500, FullSize});
    }

    Outcome run(uint32_t linkKbps, int seconds) {
        _linkKbps = linkKbps;
        const Counts before = _counts;
        for (int ms = 0; ms < seconds * 1000; ++ms) {
            _clock.advance(std::chrono::milliseconds(1));
            if (ms % CameraFrameMs == 0)
                capture();
            receive();
            if (ms % 1000 == 999)
                report();
        }
        return {(_counts.bytes - before.bytes) * 8.0 / 1000 / seconds,
                100.0 * (_counts.dropped - before.dropped) / (_counts.sent - before.sent)};
    }

    Steered encoder;

private:
    struct Packet {
        uint32_t sequence;
        int bytes;
        int64_t sentMs;
        double arrivalMs;
    };

    struct Counts {
        uint32_t sent = 0;
        uint32_t dropped = 0;
        uint32_t bytes = 0;
    };

    void capture() {
        _optimizer.OnIncomingFrame();
        _framesDue += encoder.frameRate * CameraFrameMs / 1000.0;
        if (_framesDue < 1)
            return;
        _framesDue -= 1;
        if (_optimizer.ShouldDropFrame())
            return;
        const int bytes = static_cast<int>(encoder.kbps * 125 / encoder.frameRate);
        _optimizer.OnEncodedFrame(bytes, false);
        _optimizer.OnEncodedFrameInfo(29);
        for (int left = bytes; left > 0; left -= PacketBytes)
            send(std::min(left, PacketBytes));
    }

    void send(int bytes) {
        const int64_t now = rtc::monotonicMs();
        ++_counts.sent;
        _counts.bytes += bytes;
        const rtc::LinkConditions conditions{.delayMs = PathDelayMs, .rate = 1000 * _linkKbps, .queueMs = QueueMs};
        if (const auto arrivalMs = _link.arrivalMs(size_t(bytes), double(now), conditions, _random))
            _underWay.push_back({_counts.sent, bytes, now, *arrivalMs});
        else
            ++_counts.dropped;
    }

    void receive() {
        const int64_t now = rtc::monotonicMs();
        for (; !_underWay.empty() && _underWay.front().arrivalMs <= now; _underWay.pop_front()) {
            const Packet& packet = _underWay.front();
            _lost += packet.sequence - _highest - 1;
            _highest = packet.sequence;
            _receivedBits.add(8 * packet.bytes, rtc::monotonicTime());
            if (packet.sentMs != std::exchange(_lastSentMs, packet.sentMs))
                estimateAtPeer(static_cast<int>(now - packet.sentMs));
        }
    }

    void estimateAtPeer(int transitMs) {
        const int later = transitMs - std::exchange(_transitMs, transitMs);
        const auto bitRate = static_cast<uint32_t>(_receivedBits.perSecond(rtc::monotonicTime()));
        const auto estimate = _peer.UpdateOnPacket(later, {bitRate, 0, rttMs()}, rtc::monotonicMs());
        if (estimate && _peerEstimates)
            apply(_estimation.UpdateReceivedEstimate(_allowance.update(estimate->bps, bitRate) / 1000,
                                                     rtc::monotonicMs()));
    }

    void report() {
        const uint32_t expected = _highest - std::exchange(_reportedHighest, _highest);
        const uint32_t lost = _lost - std::exchange(_reportedLost, _lost);
        const auto loss = static_cast<uint8_t>(expected == 0 ? 0 : 255 * lost / expected);
        _losses.Add(_lost, _highest, rtc::monotonicMs());
        _optimizer.MeasureFrameRates();
        apply(
            _estimation.UpdateLossReport(_highest, _optimizer.SentBitrate() * 1000, rttMs(), loss, rtc::monotonicMs()));
    }

    void apply(std::optional<SendBandwidthEstimation::Update> update) {
        if (update)
            _optimizer.SetTargetRates(update->rate / 1000, update->loss, update->rttMs);
    }

    uint16_t rttMs() const { return static_cast<uint16_t>(_transitMs + PathDelayMs); }

    const bool _peerEstimates;
    rtc::DrivenClock _clock;

    SendBandwidthEstimation _estimation{0};
    SendOptimizer _optimizer{0, encoder};
    double _framesDue = 0;
    Counts _counts;

    uint32_t _linkKbps = 0;
    rtc::BadLink _link;
    std::minstd_rand _random;
    std::deque<Packet> _underWay;

    LostRecorder _losses;
    ReceiveBandwidthEstimator _peer{0, _losses};
    RateAllowance _allowance;
    rtc::RateWindow _receivedBits;
    uint32_t _highest = 0;
    uint32_t _lost = 0;
    uint32_t _reportedHighest = 0;
    uint32_t _reportedLost = 0;
    int64_t _lastSentMs = 0;
    int _transitMs = 0;
};

TEST(ClosedLoop, TheSenderFollowsALinkThatNarrowsAndComesBack) {
    struct Case {
        bool peerEstimates;
        /// Loss alone can't tell a full queue from a lossy path, so some of it stays.
        double maxLossPercent;
    };
    for (const Case& each : {Case{false, 25}, Case{true, 5}}) {
        SCOPED_TRACE(each.peerEstimates ? "with the peer's estimate" : "by loss reports alone");
        Loop loop(each.peerEstimates);
        loop.run(2000, 30);
        EXPECT_NEAR(loop.run(2000, 10).sentKbps, 1800, 50);

        loop.run(300, 10);
        const Loop::Outcome narrow = loop.run(300, 60);
        EXPECT_NEAR(narrow.sentKbps, 300, 45);
        EXPECT_LT(narrow.lossPercent, each.maxLossPercent);
        EXPECT_EQ(loop.encoder.size, (EncodeSize{640, 360}));

        loop.run(2000, 30);
        const Loop::Outcome wide = loop.run(2000, 10);
        EXPECT_NEAR(wide.sentKbps, 1800, 50);
        EXPECT_EQ(wide.lossPercent, 0);
        EXPECT_EQ(loop.encoder.size, FullSize);
    }
}

} // namespace
} // namespace qivmme
