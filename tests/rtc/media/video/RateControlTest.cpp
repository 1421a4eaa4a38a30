#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/receive/RateRequests.h"
#include "rtc/media/video/send/EncodeStage.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/video/support/VideoSamples.h"

#include <gtest/gtest.h>

namespace qivmme {
namespace {

using namespace support;
using namespace std::literals;

/// The real encoder and rate control, a bottleneck, and a receiver that reports and asks for rates, on a driven clock.
class RateControlTest : public testing::Test, private Transport {
protected:
    RateControlTest() {
        _link.port().setTransport(this);
        _link.setSending(true);
        VideoCodec codec = plainCodec(320, 180, 500);
        codec.minBitrate = 30;
        codec.maxBitrate = 600;
        stage.setCodec(codec, true);
        stage.rate().optimizer().EnableFrameDropper(true);
        const Portrait portrait("Ann", 320, 180);
        for (unsigned i = 0; i < 16; ++i)
            _pictures.push_back(grainy(portrait.repeatableFrameAt(i / 4.0), i));
    }

    /// Gives the sent kbit/s.
    double run(const LinkLimits& limits, int seconds) {
        _path = {limits, 1};
        _bytes = 0;
        for (int step = 0; step < seconds * 90; ++step) {
            _clock.advance(std::chrono::microseconds(11'111));
            if (step % 3 == 0)
                encode(_pictures[size_t(step) / 3 % _pictures.size()]);
            if (step % 90 == 0)
                stage.rate().optimizer().MeasureFrameRates();
            _link.sendDueRtcp();
            receive();
        }
        return double(_bytes) * 8 / 1000 / seconds;
    }

    void pause(std::chrono::seconds time) { _clock.advance(time); }

private:
    rtc::DrivenClock _clock;
    VideoLink _link{1, {}};

protected:
    EncodeStage stage{1, _link};
    int receiveClass() const { return _requests.networkClass(); }
    size_t fecPackets() { return _link.rtp()->sender.fecSent().counters().packets; }

private:
    void encode(I420Frame picture) {
        picture.captureTimeMs = rtc::monotonicMs();
        const auto job = stage.plan({picture}, true);
        const auto result = job ? _encoder.encode(picture, job->encoding, job->keyFrame) : LayeredEncoder::Result();
        for (const EncodedFrame& frame : result.frames) {
            _link.sendFrame(frame);
            stage.rate().optimizer().OnEncodedFrame(frame.size(), frame.isKeyFrame());
            stage.rate().optimizer().OnEncodedFrameInfo(result.qp);
        }
    }

    bool sendRtcp(int channel, rtc::ByteSpan packet) override { return sendRtp(channel, packet, 0); }
    bool sendRtp(int, rtc::ByteSpan packet, uint32_t) override {
        _bytes += packet.size();
        if (const auto arrivalMs = _path.arrivalMs(packet.size(), rtc::monotonicMs()))
            _underWay.emplace(*arrivalMs, rtc::Bytes(packet.begin(), packet.end()));
        return true;
    }

    void receive() {
        const int64_t nowMs = rtc::monotonicMs();
        for (; !_underWay.empty() && _underWay.begin()->first <= nowMs; _underWay.erase(_underWay.begin())) {
            const auto& [arrivalMs, packet] = *_underWay.begin();
            if (rtp::isRtcp(packet))
                _far.receiveRtcp(packet, arrivalMs);
            else if (const auto incoming = _far.receiver().receive(packet, arrivalMs))
                _requests.onPacket(*incoming, _far, arrivalMs);
        }
        if (const auto report = _far.pollRtcp(nowMs)) {
            const auto feedback = _link.rtp()->session.receiveRtcp(*report, nowMs);
            stage.rate().onFeedback(feedback.value(), nowMs);
        }
    }

    std::vector<I420Frame> _pictures;
    LayeredEncoder _encoder;
    rtp::ImpairedLink _path{{}, 1};
    std::multimap<int64_t, rtc::Bytes> _underWay;
    size_t _bytes = 0;
    rtp::Session _far{VideoClockRate, VideoRtp::ReportIntervalMs};
    RateRequests _requests{2};
};

constexpr LinkLimits Wide{.delayMs = 30, .bitsPerSecond = 2'000'000, .maxQueuedPackets = 20};
constexpr LinkLimits Narrow{.delayMs = 30, .bitsPerSecond = 150'000, .maxQueuedPackets = 20};

TEST_F(RateControlTest, TheEncoderFollowsALinkThatNarrowsAndComesBack) {
    EXPECT_GT(run(Wide, 8), 350);
    EXPECT_GE(stage.rate().networkClass(), 4);
    run(Narrow, 12);
    const double narrow = run(Narrow, 10);
    EXPECT_LT(narrow, 175);
    EXPECT_GT(narrow, 60);
    run(Wide, 50);
    EXPECT_GT(run(Wide, 3), 280);
}

TEST_F(RateControlTest, ALinkThatCarriesLittleIsNoBadLink) {
    stage.rate().setFixedRate(true, 60);
    run(Wide, 10);
    EXPECT_GE(receiveClass(), 4);
    run(Narrow, 1);
    stage.rate().setFixedRate(true, 400);
    // The estimate sways around the class's limit.
    int least = receiveClass();
    for (int time = 0; time < 5; ++time) {
        run(Narrow, 2);
        least = std::min(least, receiveClass());
    }
    EXPECT_LT(least, 4);
}

TEST_F(RateControlTest, ASilenceIsNoCongestion) {
    run(Wide, 8);
    pause(5s);
    EXPECT_GT(run(Wide, 5), 280);
    EXPECT_GE(receiveClass(), 4);
}

TEST_F(RateControlTest, ReportedLossBringsFec) {
    stage.rate().switchProtection(true, {.fec = true}, {RedPayloadType, FecPayloadType});
    run(Wide, 3);
    EXPECT_EQ(fecPackets(), 0u);
    run({.delayMs = 30, .lossPercent = 8}, 5);
    EXPECT_GT(fecPackets(), 20u);
}

TEST_F(RateControlTest, AFixedRateIgnoresTheReports) {
    stage.rate().setFixedRate(true, 300);
    EXPECT_NEAR(run(Narrow, 8), 300, 45);
}

} // namespace
} // namespace qivmme
