#include "rtc/src/client/transport/DatagramPath.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <set>

namespace {

using namespace vyx;

struct Arrival {
    int sentAt = 0;
    int64_t at = 0;
};

/// Sends 960 bytes every 10 ms for ten seconds, and looks whenever the queue says that it is worth it.
std::vector<Arrival> sendThrough(const VyxNetworkLimits& limits) {
    LimitedQueue queue;
    queue.setLimits(limits);
    std::vector<Arrival> arrivals;
    for (int now = 0; now < 10'000 || queue.nextDue(); ++now) {
        if (now < 10'000 && now % 10 == 0)
            queue.enqueue({std::to_string(now), rtc::Bytes(960)}, now);
        if (queue.nextDue() <= now)
            while (const auto datagram = queue.takeDue(now))
                arrivals.push_back({std::stoi(datagram->to), now});
    }
    return arrivals;
}

TEST(LimitedQueue, JitterStaysAroundTheDelayAndKeepsTheOrderUnlessAskedNotTo) {
    const std::vector<Arrival> arrivals = sendThrough({.delayMs = 50, .jitterMs = 80});
    ASSERT_EQ(arrivals.size(), 1000);
    EXPECT_TRUE(std::ranges::is_sorted(arrivals, {}, &Arrival::sentAt));
    std::set<int64_t> delays;
    for (const Arrival& arrival : arrivals)
        delays.insert(arrival.at - arrival.sentAt);
    EXPECT_GT(delays.size(), 50);
    EXPECT_LT(*delays.rbegin(), 100);

    const std::vector<Arrival> reordered = sendThrough({.delayMs = 100, .jitterMs = 50, .reorderPercent = 30});
    EXPECT_EQ(reordered.size(), 1000);
    EXPECT_FALSE(std::ranges::is_sorted(reordered, {}, &Arrival::sentAt));
}

TEST(LimitedQueue, LosesItsShare) {
    EXPECT_NEAR(sendThrough({.lossPercent = 20}).size(), 800, 40);
    EXPECT_EQ(sendThrough({.lossPercent = 200}).size(), 0);
}

TEST(LimitedQueue, ARateLetsSoMuchThroughEachSecondAndTheOldestMakesRoom) {
    const std::vector<Arrival> arrivals = sendThrough({.rate = 80'000, .queueLimit = 0});
    EXPECT_EQ(arrivals.size(), 11 * 10);
    EXPECT_EQ(arrivals.back().sentAt, 9990);
}

TEST(DatagramPath, PassesStraightThroughUntilThereIsALimit) {
    std::atomic<int> delivered = 0;
    DatagramPath transport([&](std::string_view, rtc::ByteSpan) { return ++delivered; });
    {
        const support::NoThreads exhausted;
        transport.setLimits({.delayMs = 600'000});
    }
    transport.setLimits({-1, -1, -1, -1, -1, 500});
    EXPECT_EQ(transport.pass("r", rtc::Bytes(10)), 1);
    transport.setLimits({.delayMs = 20});
    EXPECT_EQ(transport.pass("r", rtc::Bytes(10)), 0);
    EXPECT_TRUE(support::eventually([&] { return delivered == 2; }));

    transport.setLimits({.delayMs = 600'000});
    transport.pass("r", rtc::Bytes(10));
    transport.reset();
    EXPECT_EQ(transport.pass("r", rtc::Bytes(10)), 3);
}

} // namespace
