#include "tests/rtc/Channel/link/ChannelPair.h"
#include "tests/rtc/Channel/link/Messages.h"

#include <gtest/gtest.h>

namespace {

using namespace Common::channel;

TEST(Pacer, ThePaceFallsInStepsAndRisesAtOnce) {
    Pacer pacer(0);
    pacer.setRates(100, 0, 0);
    pacer.tick(499);
    EXPECT_EQ(pacer.pace(), 100);
    pacer.tick(500);
    EXPECT_EQ(pacer.pace(), 96);
    pacer.setRates(1000, 0, 500);
    EXPECT_EQ(pacer.pace(), 96);

    const int unused = 6400 - 4 * BytesPerKbit;
    pacer.onSent(unused + 1280, 500);
    EXPECT_EQ(pacer.pace(), 106);
    EXPECT_FALSE(pacer.maySend());
    pacer.tick(560);
    EXPECT_TRUE(pacer.maySend());
}

/// The rate control, told about the path by hand.
class Rate : public testing::Test {
protected:
    void start(Mode mode, int startKbps, int maxKbps = 0) {
        context.mode = mode;
        rate.reset();
        rate.setRate(startKbps, maxKbps);
        ASSERT_TRUE(rate.tick(path));
        path.delay.add(context.now, 1000, context.now, context.now);
    }

    /// Half a second on, a packet sent at a pace of 1000 kbps turns out to have queued so long.
    bool nextSlot(int queuedMs = 0) {
        context.now += 500;
        path.delay.add(context.now, 1000, context.now + queuedMs, context.now);
        return rate.tick(path) && rate.tick(path);
    }

    /// A second in which so many of 100 packets are lost.
    void loseInASecond(int lost) {
        for (int n = 1; n <= 100; ++n)
            path.loss.add(context.now + 10 * n, 1000, n > 100 - lost);
        nextSlot();
        nextSlot();
    }

    ChannelListener listener;
    ChannelContext context{Mode::Reliable, &listener, 0xFFFFF000};
    PathState path{context.now};
    RateControl rate{context};
};

TEST_F(Rate, StartsWhereItIsTold) {
    const struct {
        int start, maximum, expected;
    } cases[] = {{0, 0, 8192}, {0, 1000, 500}, {0, 20, 32}, {5, 0, 32}, {2000, 1000, 2000}, {1 << 20, 0, 1000}};
    for (const auto& one : cases) {
        start(Mode::Reliable, one.start, one.maximum);
        EXPECT_EQ(rate.wantedRate(), one.expected) << one.start << ", " << one.maximum;
    }
}

TEST_F(Rate, RisesFasterTheBetterThePathUpToTheMaximum) {
    start(Mode::Reliable, 1000, 2500);
    nextSlot();
    EXPECT_EQ(rate.wantedRate(), 1108);
    path.rto.set(150, context.now);
    nextSlot();
    EXPECT_EQ(rate.wantedRate(), 1337);
    path.rto.set(50, context.now);
    nextSlot();
    EXPECT_EQ(rate.wantedRate(), 2005);
    nextSlot();
    EXPECT_EQ(rate.wantedRate(), 2500);
}

TEST_F(Rate, FallsToWhatAGrowingQueueShowsThePathToCarry) {
    start(Mode::Reliable, 2000);
    nextSlot();
    context.now += 1000;
    path.delay.add(context.now, 1000, context.now + 300, context.now);
    ASSERT_TRUE(rate.tick(path));
    EXPECT_EQ(rate.wantedRate(), 751);
}

TEST_F(Rate, RealtimeGivesUpWhenTheDelayRunsAway) {
    start(Mode::Realtime, 1000);
    nextSlot();
    EXPECT_TRUE(nextSlot(1500));
    EXPECT_FALSE(nextSlot(2600));
}

TEST_F(Rate, FallsWithRisingLossAndNotWithSteadyLoss) {
    start(Mode::Reliable, 2000, 2000);
    for (int second = 0; second < 20; ++second)
        loseInASecond(4);
    EXPECT_EQ(rate.wantedRate(), 2000);
    EXPECT_EQ(path.loss.figures().level, 40);

    for (int second = 0; second < 3; ++second)
        loseInASecond(20);
    // A quarter of the level, and twice the rise of the short average.
    EXPECT_NEAR(rate.wantedRate(), 2000 * (1000 - 10 - 160) / 1000, 30);
}

TEST_F(Rate, RealtimeStopsProbingForAnOwnerThatSendsNothing) {
    start(Mode::Realtime, 1000);
    const auto paceAfter = [&](int seconds) {
        for (int slot = 0; slot < 2 * seconds; ++slot) {
            path.pacer.tick(context.now + 500);
            nextSlot();
        }
        return path.pacer.pace();
    };
    EXPECT_GT(paceAfter(5), 1000);
    EXPECT_EQ(paceAfter(24), 64);
    EXPECT_LT(paceAfter(10), 40);

    // Three minutes later it climbs back, to see what the path carries now.
    paceAfter(177);
    const int climbing = paceAfter(1);
    EXPECT_EQ(paceAfter(1), climbing + 7);
}

TEST(RateOnALink, SettlesNearTheBandwidthWithoutFillingTheQueue) {
    for (const Mode mode : {Mode::Reliable, Mode::Realtime}) {
        support::ChannelPair pair(mode, {.delayMs = 25, .rate = 1'000'000, .queueMs = 5000});
        pair.a.channel.setRate(300, 0);
        const Common::Stream message = support::patterned(0, 1000);
        const auto flood = [&] { pair.a.outbox.resize(16, message); };
        pair.runFor(30'000, flood);
        pair.b.inbox.clear();
        int longestDelay = 0;
        pair.runFor(30'000, [&] {
            flood();
            longestDelay = std::max(longestDelay, pair.a.channel.dataDelay());
        });
        EXPECT_GT(pair.b.inbox.size() * 1000 / BytesPerKbit / 30, 700u);
        EXPECT_LT(longestDelay, 1000);
        EXPECT_EQ(pair.a.sendResets, 0);
    }
}

} // namespace
