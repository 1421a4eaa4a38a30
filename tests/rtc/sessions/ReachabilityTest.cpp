#include "rtc/sessions/rne/Rne.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

namespace {

/// Gives this process a network of its own, with no interface but loopback, and the right to change it.
bool enterOwnNetwork() {
    const std::string user = std::to_string(getuid());
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        return false;
    support::writeFile("/proc/self/uid_map", "0 " + user + " 1");
    return std::system("ip link add eth0 type veth peer name wwan0 && ip link set eth0 up && ip link set wwan0 up") ==
           0;
}

TEST(Reachability, FollowsTheKernelsInterfaces) {
    if (!enterOwnNetwork())
        GTEST_SKIP() << "this process may not have a network namespace";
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
        ASSERT_EQ(std::system(command), 0);
        ASSERT_TRUE(runtime.runUntil([&] { return !told.empty(); })) << command;
        EXPECT_EQ(told, std::vector{type}) << command;
    }
    Rne_GetOps().stop();
}

} // namespace
