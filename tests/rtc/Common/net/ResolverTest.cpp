#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/net/NetFixture.h"

#include <future>

namespace Common {
namespace {

using namespace std::chrono_literals;
using Hosts = std::set<String>;

class Resolver : public NetTest {
protected:
    Resolver() {
        setHostLookup([this](const String& name, Hosts& out) {
            ++lookups;
            if (name == "slow") {
                EXPECT_TRUE(eventually([&] { return slowMayAnswer.load(); }));
            }
            out = name == "empty" ? Hosts() : answer;
            return name == "unknown" ? -2 : 0;
        });
    }
    ~Resolver() override { setHostLookup({}); }

    Hosts resolve(const char* host) {
        Hosts out;
        const bool found = driver->resolveHosts(host, out);
        EXPECT_EQ(found, !out.empty());
        return out;
    }

    const Hosts answer{"127.0.0.1", "127.0.0.2", "127.0.0.3"};
    std::atomic<int> lookups = 0;
    std::atomic<bool> slowMayAnswer = false;
};

TEST_F(Resolver, AddressesPassAsTheyAreWritten) {
    EXPECT_EQ(resolve(" 10.0.0.010"), Hosts{" 10.0.0.010"});
    EXPECT_EQ(resolve("::1"), Hosts{"::1"});
    EXPECT_EQ(lookups, 0);
}

TEST_F(Resolver, KeepsAnswersForThreeMinutesAndFailuresForASecond) {
    rtc::DrivenClock clock;
    const std::tuple<const char*, Hosts, std::chrono::milliseconds> cases[] = {
        {"known", answer, 180s}, {"unknown", {}, 1s}, {"empty", {}, 1s}};
    for (const auto& [name, expected, life] : cases) {
        lookups = 0;
        EXPECT_EQ(resolve(name), expected);
        clock.advance(life - 1ms);
        EXPECT_EQ(resolve(name), expected);
        EXPECT_EQ(lookups, 1) << name;
        clock.advance(1ms);
        EXPECT_EQ(resolve(name), expected);
        EXPECT_EQ(lookups, 2) << name;
    }
    EXPECT_EQ(logged("resolveHosts failed:unknown,err:-2"), 2);
    EXPECT_EQ(logged("resolveHosts failed:empty"), 2);
}

TEST_F(Resolver, ASlowNameIsAskedOnceAndHoldsNoOtherUp) {
    auto first = std::async(std::launch::async, [&] { return resolve("slow"); });
    auto second = std::async(std::launch::async, [&] { return resolve("slow"); });
    ASSERT_TRUE(eventually([&] { return lookups > 0; }));
    EXPECT_EQ(resolve("known"), answer);
    slowMayAnswer = true;
    EXPECT_EQ(first.get(), answer);
    EXPECT_EQ(second.get(), answer);
    EXPECT_EQ(lookups, 2);
}

TEST_F(Resolver, ConnectionsSpreadOverAllAddresses) {
    Hosts reached;
    for (int i = 0; i < 100; ++i) {
        String host;
        int port = 0;
        driver->connect("udp", "", 0, "known", 9, {})->getRemote(host, port);
        reached.insert(host);
    }
    EXPECT_EQ(reached, answer);
    EXPECT_FALSE(driver->connect("udp", "", 0, "unknown", 9, {}));
}

TEST_F(Resolver, TheSystemKnowsLocalhost) {
    setHostLookup({});
    EXPECT_TRUE(resolve("localhost").contains(Loopback));
}

} // namespace
} // namespace Common
