// Two selectors over simulated paths.
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/Channel/link/SimulatedLink.h"
#include "tests/rtc/external/Mpath/SelectorEnd.h"

#include <gtest/gtest.h>
#include <set>

using namespace Common;
using namespace std::chrono_literals;
using support::SelectorEnd, support::SimulatedLink;

namespace {

/// A client and a server, on paths 0 (quick) and 2.
class Pair : public testing::Test {
protected:
    Pair() {
        client.wire = [this](int path, const Stream& packet) { up[path / 2].send(packet); };
        server.wire = [this](int path, const Stream& packet) { down[path / 2].send(packet); };
    }

    static Stream message(int number) {
        Stream bytes = support::patterned(number, number % 3 == 0 ? 2000 : 100);
        bytes.putHeadInt(number);
        return bytes;
    }

    /// Each end sends 250 datagrams a second.
    void run(std::chrono::milliseconds span) {
        for (; span > 0ms; span -= 4ms) {
            clock.advance(4ms);
            EXPECT_TRUE(client->send(1, message(sentCount++)));
            EXPECT_TRUE(server->send(1, message(1)));
            for (int link = 0; link < 2; ++link) {
                up[link].deliver([&](const Stream& packet) { server.receive(packet); });
                down[link].deliver([&](const Stream& packet) { client.receive(packet); });
            }
            client.driver.schedule();
            server.driver.schedule();
        }
    }

    rtc::DrivenClock clock;
    SelectorEnd client{{0, 2}, true, true};
    SelectorEnd server{{0, 2}, false, true};
    SimulatedLink up[2] = {{{.delayMs = 10}, 1}, {{.delayMs = 60}, 2}};
    SimulatedLink down[2] = {{{.delayMs = 10}, 3}, {{.delayMs = 60}, 4}};
    int sentCount = 0;
};

// Long enough for the sequence numbers and the time stamps to wrap.
TEST_F(Pair, DeliversWholeDatagramsOnceOverABadPath) {
    up[0].conditions = {.loss = 0.1, .duplication = 0.1, .delayMs = 10, .jitterMs = 20};
    run(20s);
    server.inbox.clear();
    const int sentBefore = sentCount;
    run(70s);

    std::set<int> numbers;
    for (const Stream& received : server.inbox) {
        const int number = rtc::loadBigEndian<int>(&received.bytes()[1]);
        ASSERT_EQ(received.slice(1), message(number));
        ASSERT_TRUE(numbers.insert(number).second);
    }
    EXPECT_NEAR(double(numbers.size()) / (sentCount - sentBefore), (0.9 + 0.9 + 0.9 * 0.9) / 3, 0.02);
    EXPECT_EQ(client.statistic("FirstPath"), "0");
    EXPECT_NEAR(client.statistic("Path0.SendLossrate").toInt(-1), 10, 4);
    EXPECT_NEAR(client.statistic("Path0.SendDelay").toInt(-1), 35, 15);
    EXPECT_NEAR(client.statistic("Path2.SendDelay").toInt(-1), 75, 15);
    EXPECT_NEAR(server.statistic("Path2.RecvDelay").toInt(-1), 75, 15);
}

TEST_F(Pair, LeavesAPathThatDiesOrSlowsAndComesBack) {
    const SimulatedLink::Conditions good = up[0].conditions;
    for (const SimulatedLink::Conditions& bad : {SimulatedLink::Conditions{.loss = 1}, {.delayMs = 1500}}) {
        run(30s);
        EXPECT_EQ(client.statistic("FirstPath"), "0");
        up[0].conditions = bad;
        run(20s);
        EXPECT_EQ(client.statistic("FirstPath"), "2");
        up[0].conditions = good;
    }
}

TEST_F(Pair, MissesTheEarOfItsPeerAlsoOnAPathThatIsNew) {
    up[1].conditions = {.loss = 1};
    run(10s);
    EXPECT_FALSE(client->isUnheard(0));
    EXPECT_FALSE(client->isUnheard(2)) << "it has never been heard there";

    up[0].conditions = {.loss = 1};
    run(100ms); // until what is under way has arrived
    for (SelectorEnd* end : {&client, &server}) {
        (*end)->removePath(0);
        (*end)->addPath(0, "reconnected");
    }
    run(10s);
    EXPECT_TRUE(client->isUnheard(0));
}

TEST_F(Pair, ObeysFactorsMutingAndFreezing) {
    client->setPathFactor({0.2, 1, 1, 1});
    run(10s);
    EXPECT_EQ(client.statistic("FirstPath"), "2");
    client->setConfig("Mpath.FreezeSwitch", "1");
    client->setConfig("Mpath.Path2.Mute", "1");
    run(5s);
    EXPECT_EQ(client.statistic("FirstPath"), "2");
    EXPECT_FALSE(client->setConfig("Mpath.FreezeSwitch", "yes"));
    run(2s);
    EXPECT_EQ(client.statistic("FirstPath"), "0");
}

} // namespace
