#include "rtc/src/Common/transport/ReturnPace.h"

#include <gtest/gtest.h>

namespace Common::test {
namespace {

TEST(ReturnPace, SlowsDownWhileTheReturnsFailSoon) {
    ReturnPace pace;
    unsigned now = 100'000'000;
    const auto expectRestAfter = [&](unsigned upMs, unsigned restMs) {
        pace = pace.afterComingUp(now);
        now += upMs;
        pace = pace.afterBlockage(now);
        EXPECT_TRUE(restMs == 0 || !pace.isDue(now + restMs - 1)) << restMs;
        now += restMs;
        EXPECT_TRUE(pace.isDue(now)) << restMs;
    };
    for (const unsigned seconds : {15, 30, 60, 120, 240, 480, 600, 600})
        expectRestAfter(1000, seconds * 1000);
    expectRestAfter(60'000, 0);
    expectRestAfter(1000, 15'000);
}

} // namespace
} // namespace Common::test
