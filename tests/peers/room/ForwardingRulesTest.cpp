// The server as a whole is tested with its clients, in tests/rtc/client.
#include "peers/room/Feed.h"
#include "peers/room/MemberLink.h"
#include "peers/room/RateLimit.h"

#include <gtest/gtest.h>
#include <numeric>

namespace {

using namespace peers;
using namespace std::chrono_literals;

rtc::qod::QodHeader packet(int spatial, int sendersHighest, int level, bool key = false) {
    return {.layerId = uint8_t(level), .flagByte = uint8_t(spatial << 2 | sendersHighest << 4 | key << 6)};
}

TEST(Feed, KeepsTheOldLayerUntilTheNewOnesKeyFrame) {
    Feed feed;
    EXPECT_TRUE(feed.grant({0, 3}));
    EXPECT_FALSE(feed.passes(packet(0, 2, 1)));
    EXPECT_TRUE(feed.takeKeyFrameWish());
    EXPECT_TRUE(feed.passes(packet(0, 2, 1, true)));

    EXPECT_TRUE(feed.grant({2, 15}));
    EXPECT_FALSE(feed.passes(packet(2, 2, 1)));
    EXPECT_TRUE(feed.passes(packet(0, 2, 2)));
    EXPECT_TRUE(feed.passes(packet(2, 2, 1, true)));
    EXPECT_FALSE(feed.passes(packet(0, 2, 1)));

    // The sender has given up its top layer.
    EXPECT_TRUE(feed.passes(packet(1, 1, 1, true)));
}

TEST(Feed, FewerFramesAtOnceAndMoreFromTheLowestLevelOn) {
    Feed feed;
    feed.grant({0, 8});
    feed.passes(packet(0, 0, 1, true));
    EXPECT_FALSE(feed.grant({0, 2}));
    EXPECT_FALSE(feed.passes(packet(0, 0, 5)));
    feed.grant({0, 8});
    EXPECT_FALSE(feed.passes(packet(0, 0, 5)));
    EXPECT_TRUE(feed.passes(packet(0, 0, 1)));
    EXPECT_TRUE(feed.passes(packet(0, 0, 5)));
}

TEST(Feed, TheDearestPictureGivesWayFirst) {
    const vyx::MediaProfile profile;
    const auto granted = [&](int64_t budget) {
        std::array<Share, 2> shares{
            {{&profile.getVideoLayersProfile(), false, {3, 15}}, {&profile.getVideoLayersProfile(), false, {0, 7}}}};
        divideBudget(shares, budget);
        return std::pair(shares[0].granted, shares[1].granted);
    };
    EXPECT_EQ(granted(1'000'000), std::pair(Layer{2, 15}, Layer{0, 7}));
    EXPECT_EQ(granted(500'000), std::pair(Layer{2, 6}, Layer{0, 7}));
    EXPECT_EQ(granted(300'000), std::pair(Layer{1, 15}, Layer{0, 7}));
    EXPECT_EQ(granted(-1), std::pair(Layer{}, Layer{}));
}

TEST(RateLimit, OnlyAStandingQueueOrHeavyLossLowersIt) {
    rtc::DrivenClock clock;
    const auto limitAfter = [&](std::array<int, 3> delays, int lostOf100) {
        RateLimit limit(1'000'000);
        for (int interval = 0; interval < 5; ++interval) {
            const bool troubled = interval >= 2;
            limit.addBytes(30'000);
            limit.addPackets(100, troubled ? lostOf100 : 0);
            for (const int delay : delays)
                limit.addDelay(-7000 + (troubled ? delay : 0));
            clock.advance(600ms);
            limit.update();
        }
        return limit.rate();
    };
    EXPECT_EQ(limitAfter({900, 5, 700}, 15), 1'000'000);
    EXPECT_EQ(limitAfter({200, 200, 200}, 0), 340'000);
    EXPECT_EQ(limitAfter({0, 0, 0}, 70), 340'000);
}

TEST(RateLimit, LossThatOutlastsAFallIsBorneWhateverChanceMakesOfItMeanwhile) {
    rtc::DrivenClock clock;
    // Of 45 packets in each interval.
    const auto limitAfter = [&](std::initializer_list<int> losses) {
        RateLimit limit(1'000'000);
        for (const int lost : losses) {
            limit.addBytes(30'000);
            limit.addPackets(45, lost);
            limit.addDelay(0);
            clock.advance(600ms);
            limit.update();
        }
        return limit.rate();
    };
    EXPECT_EQ(limitAfter({0, 0, 0, 18, 0, 0, 0}), 1'000'000) << "one bad interval is chance";
    EXPECT_EQ(limitAfter({12, 12}), 340'000);
    EXPECT_EQ(limitAfter({12, 12, 9, 9, 17, 9, 9}), 1'000'000) << "20 % on average";
    EXPECT_EQ(limitAfter({18, 18, 18, 18, 18, 18, 18}), 1'000'000) << "40 %";
    EXPECT_EQ(limitAfter({18, 18, 0, 0, 0, 0, 0}), 340'000) << "the link was full";
}

TEST(RateLimit, ALossThatIsTheLinksOwnDoesntDeepenAFallForAQueue) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    const auto passInterval = [&](int64_t bytes, int delay) {
        for (int report = 0; report < 3; ++report) {
            limit.addBytes(bytes / 3);
            limit.addPackets(50, 12);
            limit.addDelay(delay);
            clock.advance(200ms);
            limit.update();
        }
    };
    for (int interval = 0; interval < 10; ++interval)
        passInterval(30'000, 0);
    ASSERT_EQ(limit.rate(), 1'000'000);
    passInterval(30'000, 200);
    const uint32_t fallen = limit.rate();
    EXPECT_LT(fallen, 350'000);
    passInterval(9000, 0);
    EXPECT_EQ(limit.rate(), fallen);
}

TEST(RateLimit, AQueueThatStaysWhenMuchLessIsSentDoesntCount) {
    rtc::DrivenClock clock;
    const auto limitAfter = [&](int delayOnceLessIsSent, int bytes = 10'000) {
        RateLimit limit(1'000'000);
        for (int count = 0; count < 40; ++count) {
            const bool isLess = limit.rate() < 1'000'000;
            limit.addBytes(isLess ? bytes / 2 : bytes);
            limit.addDelay(count < 10 ? 0 : isLess ? delayOnceLessIsSent : 200);
            clock.advance(200ms);
            limit.update();
        }
        return limit.rate();
    };
    EXPECT_EQ(limitAfter(200), 1'000'000) << "the way has become longer";
    EXPECT_GT(limitAfter(130), 500'000) << "somebody else fills the link";
    EXPECT_EQ(limitAfter(130, 5000), 1'000'000) << "a small picture doesn't tell what that link carries";
    EXPECT_LT(limitAfter(100), 500'000);
}

TEST(RateLimit, ALinkThatCarriesMuchMoreLaterWasntFullBefore) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    for (int count = 0; count < 100; ++count) {
        clock.advance(200ms);
        limit.addBytes(count < 50 ? 500 : 1500);
        limit.addDelay(count < 10 ? 0 : 200);
        limit.update();
        if (count == 20)
            limit.fallBelow(20'000);
        if (count == 49) {
            EXPECT_EQ(limit.rate(), 64'000);
        }
    }
    EXPECT_EQ(limit.rate(), 1'000'000);
}

TEST(RateLimit, AQueueThatStaysBesideSomebodysTransferIsNoLongerWay) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    const auto pass = [&](std::chrono::seconds time, int64_t bytes, int delay) {
        for (int report = 0; report < time / 200ms; ++report) {
            clock.advance(200ms);
            limit.addBytes(bytes);
            limit.addDelay(delay);
            limit.update();
        }
    };
    pass(2s, 10'000, 0);
    pass(1s, 10'000, 200);
    pass(2s, 5000, 130);
    ASSERT_GE(limit.rate(), 500'000) << "somebody else fills the link";
    pass(2s, 5000, 200);
    pass(15s, 12'000, 200);
    EXPECT_LT(limit.rate(), 500'000);
}

TEST(RateLimit, AQueueThatStandsForHalfAMinuteIsStillOne) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    for (int count = 0; count < 200; ++count) {
        clock.advance(200ms);
        limit.addBytes(1000);
        limit.addDelay(count < 10 ? 0 : 300);
        limit.update();
    }
    EXPECT_EQ(limit.rate(), 64'000);
}

TEST(RateLimit, TheSecondReportOfAQueueLowersItWithoutWaitingForTheInterval) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    const auto report = [&](int delay) {
        clock.advance(200ms);
        limit.addBytes(10'000);
        limit.addDelay(delay);
        limit.update();
    };
    for (const int delay : {0, 0, 0, 150})
        report(delay);
    EXPECT_EQ(limit.rate(), 1'000'000);
    report(200);
    EXPECT_EQ(limit.rate(), 340'000);
}

TEST(RateLimit, ClimbsBeyondWhatTheLinkCarriedOnceShortQueuesCeaseOrAfterALongTime) {
    rtc::DrivenClock clock;
    const auto limitAfter = [&](std::chrono::seconds time, int everyThirdDelay) {
        RateLimit limit(1'000'000);
        const auto report = [&](int delay) {
            clock.advance(200ms);
            limit.addBytes(5000);
            limit.addDelay(delay);
            limit.update();
        };
        for (const int delay : {0, 0, 0, 150, 200})
            report(delay);
        for (int count = 0; count < time / 200ms; ++count)
            report(count % 3 == 0 ? everyThirdDelay : 0);
        return limit.rate();
    };
    EXPECT_NEAR(limitAfter(20s, 60), 200'000, 10);
    EXPECT_EQ(limitAfter(20s, 10), 1'000'000);
    EXPECT_EQ(limitAfter(40s, 60), 1'000'000);
}

TEST(RateLimit, WaitsLongerAfterEachJamThatFollowsAClimb) {
    rtc::DrivenClock clock;
    RateLimit limit(1'000'000);
    /// How long the limit stays after a fall.
    const auto pause = [&] {
        limit.fallBelow(limit.rate());
        const uint32_t fallen = limit.rate();
        int seconds = 0;
        for (; limit.rate() == fallen; ++seconds)
            for (int report = 0; report < 5; ++report) {
                clock.advance(200ms);
                limit.addBytes(1000);
                limit.addDelay(0);
                limit.update();
            }
        return seconds;
    };
    const int first = pause();
    EXPECT_GE(pause(), 2 * first - 2);
    EXPECT_GE(pause(), 4 * first - 4);
}

TEST(MemberLink, AClockThatIsSetMakesNoQueue) {
    using namespace rtc::qod;
    rtc::DrivenClock clock;
    uint32_t serversTime = 0;
    MemberLink link("ann", [&](rtc::ByteSpan datagram) {
        if (const auto control = parseQodc(datagram); control && control->senderReport)
            serversTime = control->senderReport->time;
    });
    int membersClock = 0;
    const auto limitsAfterASecond = [&](int upQueueMs = 0) {
        for (int count = 0; count < 5; ++count) {
            clock.advance(200ms);
            link.process();
            const QodcInfo report{.senderReport =
                                      SenderReport{.time = uint32_t(rtc::wallMs() + membersClock - upQueueMs)},
                                  .reportBlock = ReportBlock{.lastSenderReport = serversTime - upQueueMs}};
            link.receiveControl(buildQodc(report).value());
        }
        return std::pair(link.up().rate(), link.down().rate());
    };
    const auto highest = limitsAfterASecond();
    for (const int step : {150, -150, -4000, 9000}) {
        membersClock += step;
        EXPECT_EQ(limitsAfterASecond(), highest) << step;
    }
    const auto queued = limitsAfterASecond(200);
    EXPECT_LT(queued.first, highest.first);
    EXPECT_EQ(queued.second, highest.second);
}

TEST(MemberLink, AJamLowersTheUploadLimitUnlessSomebodyElseFillsTheLink) {
    using namespace rtc::qod;
    const auto limitAfterAJam = [](bool isOwnQueue) {
        rtc::DrivenClock clock;
        MemberLink link("ann", [](rtc::ByteSpan) {});
        for (int count = 0; count < 400; ++count) {
            const bool isNarrow = count >= 100;
            const bool isLess = link.up().rate() < 1'000'000;
            const uint32_t sent = uint32_t(rtc::wallMs()) - (isNarrow && !(isOwnQueue && isLess) ? 200 : 0);
            const uint16_t bytes = isLess ? 150 : isNarrow ? 250 : 1000;
            clock.advance(10ms);
            link.receiveMedia({{.type = PacketType::Camera, .sendTime = sent, .seq = uint16_t(count)}, bytes});
            // The first that are due in the jam are lost.
            if (count % 20 == 0 && (count < 100 || count >= 140))
                link.receiveControl(buildQodc({.senderReport = SenderReport{.time = sent}}).value());
            link.process();
        }
        return link.up().rate();
    };
    EXPECT_NEAR(limitAfterAJam(true), 150'000, 20'000);
    EXPECT_GT(limitAfterAJam(false), 1'000'000);
}

TEST(MemberLink, AsksForAMissingPacketAtOnceAndAgainUntilItComes) {
    rtc::DrivenClock clock;
    std::vector<uint16_t> asked;
    MemberLink link("ann", [&](rtc::ByteSpan datagram) {
        if (const auto control = rtc::qod::parseQodc(datagram))
            asked.insert(asked.end(), control->nacks.begin(), control->nacks.end());
    });
    const auto arrives = [&](uint16_t seq) { link.receiveMedia({{.type = rtc::qod::PacketType::Audio, .seq = seq}}); };
    const auto askedAfter = [&](std::chrono::milliseconds time) {
        clock.advance(time);
        link.process();
        return std::exchange(asked, {});
    };
    arrives(65534);
    arrives(1);
    EXPECT_EQ(std::exchange(asked, {}), std::vector<uint16_t>({65535, 0}));
    arrives(65535);
    EXPECT_EQ(askedAfter(20ms), std::vector<uint16_t>({0}));
    EXPECT_TRUE(askedAfter(1s).empty());
}

TEST(MemberLink, SendsSoundAgainLaterAndTheLowestLevelTwiceWhileTheMemberMissesPackets) {
    using rtc::qod::PacketType;
    rtc::DrivenClock clock;
    int sent = 0;
    MemberLink link("ann", [&](rtc::ByteSpan datagram) { sent += rtc::qod::IsQodPacket(datagram); });
    link.process(); // which sends the first keepalive
    /// At once, and 10, 20 and 30 ms later.
    const auto timesSent = [&](PacketType type, uint8_t level) {
        sent = 0;
        link.sendMedia({.senderIndex = 1, .layerId = level, .type = type}, rtc::Bytes(100));
        std::array<int, 4> times{sent};
        for (int& later : std::span(times).subspan(1)) {
            sent = 0;
            clock.advance(10ms);
            link.process();
            later = sent;
        }
        return times;
    };
    using Times = std::array<int, 4>;
    EXPECT_EQ(timesSent(PacketType::Audio, 0), (Times{1, 0, 0, 0}));
    link.receiveControl(rtc::qod::buildQodc({.nacks = {1}}).value());
    clock.advance(1s);
    EXPECT_EQ(timesSent(PacketType::Audio, 0), (Times{1, 1, 1, 0}));
    EXPECT_EQ(timesSent(PacketType::Camera, 1), (Times{2, 0, 0, 0}));
    EXPECT_EQ(timesSent(PacketType::Camera, 3), (Times{1, 0, 0, 0}));

    std::vector<uint16_t> many(130);
    std::iota(many.begin(), many.end(), 100);
    link.receiveControl(rtc::qod::buildQodc({.nacks = many}).value());
    EXPECT_EQ(timesSent(PacketType::Audio, 0), (Times{1, 1, 1, 1}));
    clock.advance(10s);
    link.process();
    EXPECT_EQ(timesSent(PacketType::Audio, 0), (Times{1, 0, 0, 0}));
}

} // namespace
