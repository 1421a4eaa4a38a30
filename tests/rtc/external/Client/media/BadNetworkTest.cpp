// What a real network does to sessions whose clients aren't told.
#include "peers/link/ClientLink.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/rtc/external/Client/media/Party.h"

using namespace std::chrono_literals;
using namespace support;

namespace {

struct BadNetwork : SessionTest {
    BadNetwork() {
        rtc::setSetting("rtc.host_maps", link.hostMaps());
        ann = &join("ann");
        rtc::setSetting("rtc.host_maps", std::nullopt);
        bob = &join("bob");
        const auto endpoints = cloud.media().openRelay();
        EXPECT_TRUE(ann->connect(*endpoints[0]) && bob->connect(*endpoints[1]));
        EXPECT_TRUE(runUntil([&] { return ann->hasPath(2) && bob->hasPath(2); }) && exchange(*ann, *bob));
    }

    peers::ClientLink link{cloud.addresses()};
    Party* ann = nullptr;
    Party* bob = nullptr;
};

TEST_F(BadNetwork, ANatMayGiveNewPortsAtAnyTime) {
    for (int time = 0; time < 2; ++time) {
        link.renewPorts();
        EXPECT_TRUE(exchange(*ann, *bob));
    }
    EXPECT_EQ(ann->log->results, "+");
}

} // namespace
