// The component's parts that work on numbers alone.

#include "rtc/mvd/core/Cameras.h"
#include "rtc/mvd/core/RecordOverlay.h"
#include "rtc/mvd/core/RecordingOptions.h"
#include "rtc/mvd/stream/RenderWatch.h"
#include "rtc/mvd/stream/StreamStatistics.h"
#include "tests/rtc/mvc/support/StatisticsValue.h"

#include <gmock/gmock.h>

namespace rtc::mvd {
namespace {

using namespace std::chrono_literals;
using support::valueInRow;

class Statistics : public testing::Test {
protected:
    Statistics() { statistics.onPacketTimeout(qivmme::PacketTimeoutKind::FirstPacket, now); }

    /// Gives the receive level in force after a second's report.
    uint32_t report(int rttMs, uint32_t lossPercent, uint32_t jitterMs, uint32_t newPackets = 250) {
        counters.packetsReceived += newPackets;
        counters.bytesReceived += 1200 * newPackets;
        const qivmme::VideoRtcpStatistics received{0, 0, lossPercent, counters.packetsReceived, jitterMs * 90, rttMs};
        for (const auto& change : statistics.report({{}, received, counters, counters}, {}, now += 1s))
            level = change.level;
        return level;
    }

    StreamStatistics statistics;
    qivmme::VideoDataCounters counters;
    StreamStatistics::Time now = 100s;
    uint32_t level = 0;
};

TEST_F(Statistics, TheBandwidthClassCapsTheRating) {
    struct Case {
        int rttMs;
        uint32_t lossPercent, jitterMs;
        int bandwidthClass;
        uint32_t level;
    };
    for (const Case& each : {Case{100, 2, 30, 0, 3},
                             {10, 0, 1, 0, 4},
                             {10, 0, 1, 4, 5},
                             {10, 0, 1, 3, 4},
                             {10, 0, 1, 2, 2},
                             {10, 0, 1, 1, 1},
                             {50, 1, 10, 5, 4},
                             {300, 10, 60, 0, 2},
                             {100, 29, 30, 4, 1}}) {
        statistics.onNetworkClasses(each.bandwidthClass, 0);
        EXPECT_EQ(report(each.rttMs, each.lossPercent, each.jitterMs), each.level)
            << each.rttMs << " ms, class " << each.bandwidthClass;
    }
}

TEST_F(Statistics, AStreamThatStallsIsRatedBadWhateverItsFigures) {
    EXPECT_EQ(report(10, 0, 1), 4u);
    EXPECT_EQ(report(10, 0, 1, 0), 2u);
    EXPECT_EQ(report(10, 0, 1, 0), 1u);
    EXPECT_EQ(valueInRow(statistics.text().whole(), 26), "Very Bad");
    statistics.onPacketTimeout(qivmme::PacketTimeoutKind::Paused, now);
    EXPECT_EQ(report(10, 0, 1), 1u) << "no event while it doesn't receive";
    EXPECT_EQ(valueInRow(statistics.text().whole(), 26), "Unknown");
}

TEST_F(Statistics, RatesCountTheHeadersAndLeaveOutShortSpells) {
    report(20, 0, 4);
    report(40, 0, 8);
    EXPECT_EQ(statistics.traffic().received.bitRate, 2'480'000u);
    EXPECT_EQ(statistics.sessionReport(counters, now).receivedBitRate, 0u);
    report(60, 0, 12);
    statistics.onReceivingStopped(now);
    const MvdSessionReport session = statistics.sessionReport(counters, now + 1h);
    EXPECT_EQ(session.receivedBitRate, 2400u);
    EXPECT_EQ(session.rttMs, 40u);
    EXPECT_EQ(session.jitterMs, 8u);
}

TEST(RenderWatch, AsksForAKeyFrameWhenDataArrivesButThePictureStands) {
    for (const auto& [kbps, pause] : {std::pair{21, 5}, {300, 4}, {500, 3}}) {
        RenderWatch watch;
        EXPECT_TRUE(watch.onRenderFrameRate(15, 100));
        EXPECT_FALSE(watch.onRenderFrameRate(0, 102));
        watch.onIncomingRate(20);
        EXPECT_FALSE(watch.takeKeyFrameRequest(200));
        watch.onIncomingRate(kbps);
        EXPECT_FALSE(watch.takeKeyFrameRequest(100 + pause));
        EXPECT_TRUE(watch.takeKeyFrameRequest(101 + pause));
        EXPECT_FALSE(watch.takeKeyFrameRequest(102 + pause));
        EXPECT_TRUE(watch.onRenderFrameRate(0, 105));
    }
}

TEST(Cameras, TheBestMatchIsTheClosestThatIsLargeEnough) {
    const std::vector<qivmme::CaptureCapability> offered{{352, 288, 30}, {1280, 720, 30}, {640, 480, 15}};
    const auto match = [&](int width, int height, int frameRate) {
        const auto best = GetBestMatchedCapability(offered, {width, height, frameRate});
        return std::tuple(best.width, best.height, best.maxFrameRate);
    };
    EXPECT_EQ(match(640, 480, 30), std::tuple(640, 480, 15));
    EXPECT_EQ(match(640, 360, 10), std::tuple(640, 480, 10));
    EXPECT_EQ(match(1920, 1080, 30), std::tuple(1280, 720, 30));
}

TEST(Recording, TheBitRateFollowsSizeAndFrameRate) {
    RecordingOptions options;
    options.FileRecSetQuality({.frameRate = 15, .level = 0});
    EXPECT_EQ(options.bitRateFor(640, 480), 320u);
}

TEST(Recording, AnOverlayOfOddSizeStaysWithinItsFrame) {
    Bytes white(3 * 3 * 4, 255);
    white[1 * 4 + 3] = 0;
    white[2 * 4 + 3] = 128;
    EXPECT_FALSE(RecordOverlay::fromRgba(white, 3, 4));
    const RecordOverlay overlay = RecordOverlay::fromRgba(white, 3, 3).value();

    Bytes frame(9 + 4 + 4, 35);
    overlay.blendInto(frame, 2, 2);
    EXPECT_THAT(frame, testing::Each(35));
    overlay.blendInto(frame, 3, 3);
    EXPECT_THAT(frame,
                testing::ElementsAre(235, 35, 135, 235, 235, 235, 235, 235, 235, 128, 35, 35, 35, 128, 35, 35, 35));
}

} // namespace
} // namespace rtc::mvd
