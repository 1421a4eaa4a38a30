#include "rtc/sessions/rne/ReachabilityWatch.h"
#include "rtc/sessions/rne/Rne.h"
#include "rtc/src/toolbox/SourceAddress.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/NoThreads.h"
#include "tests/support/OwnNetwork.h"
#include "tests/support/Program.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

class Reachability : public support::OwnNetwork, public testing::Test {
protected:
    void SetUp() override {
        if (!exists())
            GTEST_SKIP() << "this process may not have a network namespace";
    }

    static void perform(const std::string& commands) { support::outputOf(commands); }
};

TEST_F(Reachability, FollowsTheKernelsInterfaces) {
    support::ZosRuntime runtime;
    std::vector<int> told;
    ASSERT_EQ(Rne_SubsNetChanged([&](int type) { told.push_back(type); }), ZOS_OK);
    ASSERT_EQ(Rne_GetOps().start(), ZOS_OK);

    const std::pair<const char*, int> changes[] = {
        {"ip address add 192.0.2.1/24 dev wwan0", RNE_NET_CELLULAR},
        {"ip address add 198.51.100.1/24 dev eth0", RNE_NET_WIFI},
        {"ip address delete 192.0.2.1/24 dev wwan0", RNE_NET_WIFI},
        {"ip link set eth0 down", RNE_NET_NONE},
    };
    for (const auto& [command, type] : changes) {
        told.clear();
        perform(command);
        ASSERT_TRUE(runtime.runUntil([&] { return !told.empty(); })) << command;
        EXPECT_EQ(told, std::vector{type}) << command;
    }
    Rne_GetOps().stop();
}

TEST_F(Reachability, FollowsTheRouteToTheServerWhileAllAddressesStay) {
    const std::string server = "10.9.8.7", wifi = "198.51.100.1", tunnel = "203.0.113.1";
    perform("ip address add 198.51.100.1/24 dev eth0 && ip address add 203.0.113.1/24 dev wwan0 && "
            "ip route add default dev eth0 metric 600");
    support::ZosRuntime runtime;
    std::vector<std::string> sources;
    const auto watch =
        rtc::ReachabilityWatch::start([&](uint32_t) { sources.push_back(rtc::sourceAddressFor(server)); },
                                      [&] { return std::set{std::pair(server, wifi)}; });
    ASSERT_TRUE(watch);

    // None of these concerns the server. A callback for them would come before the first that is expected.
    perform("ip address add 203.0.113.2/24 dev wwan0 && ip route add 10.1.0.0/16 dev wwan0");
    const std::pair<const char*, std::string> changes[] = {
        {"ip route add 10.9.0.0/16 dev wwan0", tunnel},
        {"ip route delete 10.9.0.0/16 dev wwan0", wifi},
        {"ip route add default dev wwan0 metric 100", tunnel},
        {"ip route add default dev eth0 table 7 && ip rule add table 7", wifi},
    };
    for (const auto& [command, source] : changes) {
        perform(command);
        ASSERT_TRUE(runtime.runUntil([&] { return !sources.empty(); })) << command;
        EXPECT_EQ(std::exchange(sources, {}), std::vector{source}) << command;
    }
}

TEST_F(Reachability, TemporaryAddressesOfIpv6ComeAndGoWithoutAChangeOfNetwork) {
    const std::string server = "2001:db8:9::9", source = "2001:db8::1";
    perform("ip address add 2001:db8::1/64 dev eth0 nodad && ip -6 route add default dev eth0");
    support::ZosRuntime runtime;
    int changes = 0;
    std::atomic<int> looks = 0;
    const auto watch = rtc::ReachabilityWatch::start([&](uint32_t) { ++changes; },
                                                     [&] {
                                                         ++looks;
                                                         return std::set{std::pair(server, source)};
                                                     });
    ASSERT_TRUE(watch);

    // The last one only has the watch look again, so that it has told all that it will.
    for (const char* const command :
         {"ip address add 2001:db8::2/64 dev eth0 nodad && ip address change 2001:db8::1/64 dev eth0 preferred_lft 0",
          "ip address add 2001:db8::3/64 dev eth0 nodad && ip address delete 2001:db8::2/64 dev eth0",
          "ip route add 10.1.0.0/16 dev eth0"}) {
        const int before = looks;
        perform(command);
        ASSERT_TRUE(runtime.runUntil([&] { return looks > before; })) << command;
        runtime.loop().runDue();
        EXPECT_EQ(changes, 0) << command;
    }
    // This is the one that the connection to the server has.
    perform("ip address delete 2001:db8::1/64 dev eth0");
    EXPECT_TRUE(runtime.runUntil([&] { return changes == 1; }));
}

TEST_F(Reachability, IsNotWatchedWithoutAThread) {
    const support::NoThreads exhausted;
    EXPECT_FALSE(rtc::ReachabilityWatch::start({}));
}

TEST_F(Reachability, WithoutAServerAWayToTheInternetCounts) {
    perform("ip address add 198.51.100.1/24 dev eth0 && ip address add 203.0.113.1/24 dev wwan0");
    support::ZosRuntime runtime;
    std::atomic<bool> isConnected = true;
    int changes = 0;
    const auto watch = rtc::ReachabilityWatch::start([&](uint32_t) { ++changes; },
                                                     [&] {
                                                         std::set<std::pair<std::string, std::string>> servers;
                                                         if (isConnected)
                                                             servers.emplace("198.51.100.2", "198.51.100.1");
                                                         return servers;
                                                     });
    ASSERT_TRUE(watch);

    isConnected = false;
    perform("ip route add default dev wwan0");
    EXPECT_TRUE(runtime.runUntil([&] { return changes == 1; }));
}

} // namespace
