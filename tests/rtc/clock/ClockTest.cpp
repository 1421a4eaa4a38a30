#include "rtc/src/clock/Clock.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;
using namespace rtc;

TEST(Clock, FrozenMovesOnlyWhenAdvancedAndTheDateLeavesTimeoutsAlone) {
    DrivenClock clock;
    const auto start = monotonicTime();
    clock.setWallTime(1000s);
    clock.advance(5s);
    EXPECT_EQ(monotonicTime() - start, 5s);
    EXPECT_EQ(wallTime(), 1005s);
}

TEST(Clock, RunsOnFromWhereItWasDrivenTo) {
    for (const auto mode : {DrivenClock::Frozen, DrivenClock::Running}) {
        const auto target = monotonicTime() + 1h;
        DrivenClock(mode).advance(1h);
        const auto released = monotonicTime();
        EXPECT_GE(released, target);
        EXPECT_TRUE(support::eventually([&] { return monotonicTime() > released; }));
    }
}
