#include "app/base/RouteWatch.h"
#include "tests/app/support/Await.h"
#include "tests/support/OwnNetwork.h"
#include "tests/support/Program.h"

namespace mirovo {
namespace {

using enum RouteWatch::Change;

class Route : public support::OwnNetwork, public testing::Test {
    void SetUp() override {
        if (!exists())
            GTEST_SKIP() << "this process may not have a network namespace";
    }
};

TEST_F(Route, ChangesWhenAConnectionMayHaveLostItsWay) {
    RouteWatch watch({QHostAddress("2001:db8:9::1"), QHostAddress("192.0.2.9")});
    const std::pair<const char*, RouteWatch::Change> steps[] = {
        {"ip address add 198.51.100.1/24 dev eth0 && ip route add default dev eth0", Restored},
        // The router's announcement for IPv6 comes later.
        {"ip address add 2001:db8::1/64 dev eth0 nodad && ip -6 route add default dev eth0", None},
        // A new temporary address, and the end of the old one.
        {"ip address add 2001:db8::2/64 dev eth0 nodad && ip -6 route replace default dev eth0 src 2001:db8::2", None},
        {"ip address delete 2001:db8::1/64 dev eth0", Moved},
        {"ip -6 route delete default", Moved},
        {"ip route delete default", None},
        {"ip route add default dev eth0", Restored},
        {"ip address add 203.0.113.1/24 dev wwan0 && ip route replace default dev wwan0", Moved},
    };
    for (const auto& [command, change] : steps) {
        support::outputOf(command);
        EXPECT_EQ(watch.look(), change) << command;
        EXPECT_EQ(watch.look(), None) << command;
    }
}

/// What it leaves behind, the address sanitizer finds.
TEST_F(Route, AQuestionForAddressesCanBeGivenUp) {
    setHost("service.test", {"192.0.2.9"});
    for (int i = 0; i < 9; ++i)
        addressesOf("service.test").listen([] { ADD_FAILURE(); }).dispose();
    EXPECT_EQ(support::valueOf(addressesOf("service.test")), QList{QHostAddress("192.0.2.9")});
}

} // namespace
} // namespace mirovo
