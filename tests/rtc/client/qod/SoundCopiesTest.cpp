#include "rtc/src/client/qod/SoundCopies.h"

#include <gtest/gtest.h>

namespace {

using namespace rtc::qod;
using namespace std::chrono_literals;

TEST(SoundCopies, OnlyAQueueThatTheyMayHaveMadeTakesThemAway) {
    rtc::DrivenClock clock;
    /// How many there are at the end of such a time, in which packets are lost.
    const auto countAfter = [&](SoundCopies& copies, std::chrono::seconds time, const SoundCopies::Link& link,
                                size_t packetLength = 100) {
        size_t count = 0;
        for (; time.count() > 0; time -= 1s) {
            copies.onLoss();
            for (int packet = 0; packet < 20; ++packet) {
                clock.advance(50ms);
                count = copies.count(packetLength, link);
            }
        }
        return count;
    };
    constexpr SoundCopies::Link Lossy{
        .lossPercent = 15, .sent = 80'000, .limit = 3'000'000, .roundTrip = 50, .transit = -900};
    SoundCopies::Link queueing = Lossy;
    queueing.transit += 150;

    SoundCopies copies;
    EXPECT_EQ(countAfter(copies, 5s, Lossy), 3);
    EXPECT_EQ(countAfter(copies, 1s, queueing), 2);
    EXPECT_EQ(countAfter(copies, 5s, queueing), 0);
    EXPECT_EQ(countAfter(copies, 25s, Lossy), 0);
    EXPECT_EQ(countAfter(copies, 10s, Lossy), 1);
    EXPECT_EQ(countAfter(copies, 60s, Lossy), 3);

    SoundCopies besidePictures;
    countAfter(besidePictures, 5s, Lossy);
    queueing.sent = 600'000;
    EXPECT_EQ(countAfter(besidePictures, 5s, queueing), 3);
    SoundCopies ofManyTalkers;
    countAfter(ofManyTalkers, 5s, Lossy, 1000);
    EXPECT_EQ(countAfter(ofManyTalkers, 6s, queueing, 1000), 0);

    SoundCopies afterAMoveToAFartherNetwork;
    countAfter(afterAMoveToAFartherNetwork, 60s, Lossy);
    SoundCopies::Link farther = Lossy;
    farther.transit += 150;
    farther.sent = 60'000;
    EXPECT_EQ(countAfter(afterAMoveToAFartherNetwork, 20s, farther), 0) << "a small picture may fill the queue";
    farther.sent = 17'000;
    EXPECT_EQ(countAfter(afterAMoveToAFartherNetwork, 5s, farther), 3);

    SoundCopies onALinkThatIsFullFromTheStart;
    const SoundCopies::Link full{.lossPercent = 15, .sent = 40'000, .limit = 64'000, .roundTrip = 400};
    EXPECT_EQ(countAfter(onALinkThatIsFullFromTheStart, 5s, full), 0);
}

} // namespace
