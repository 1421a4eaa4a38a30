#include "Common/Time.h"

#include "rtc/src/clock/Clock.h"

#include <gtest/gtest.h>

namespace Common {
namespace {

using namespace std::chrono_literals;

TEST(Time, TicksIgnoreTheDateAndSkipZeroWhenTheyWrap) {
    rtc::DrivenClock clock;
    const unsigned start = getCurTicks();
    clock.setWallTime(1234ms);
    EXPECT_EQ(getCurTimeMs(), 1234);
    EXPECT_EQ(getCurTicks(), start);
    clock.advance(std::chrono::milliseconds(0U - start));
    EXPECT_EQ(getCurTicks(), 1U);
    clock.advance(5ms);
    EXPECT_EQ(getCurTicks(), 5U);
}

TEST(Time, IsFormattedInTheLocalZone) {
    setenv("TZ", "EAST-2", 1);
    tzset();
    EXPECT_EQ(formatTime("%d/%d/%d %d:%d:%d:%03d", 1583291167089), "2020/3/4 5:6:7:089");
    EXPECT_EQ(formatTime("%d/%d/%d %d:%d:%d:%03d", -1), "1970/1/1 1:59:59:999");
}

std::pair<long long, int> rateOf(const RateCounter& counter) {
    return {counter.getRate().perSecond, counter.getRate().spanMs};
}

TEST(RateCounter, ForgetsAfterThreeSeconds) {
    rtc::DrivenClock clock;
    RateCounter counter;
    counter.add(100);
    counter.add(-3);
    EXPECT_EQ(rateOf(counter), std::pair(0LL, 0));
    clock.advance(500ms);
    EXPECT_EQ(rateOf(counter), std::pair(200LL, 500));
    clock.advance(2501ms);
    EXPECT_EQ(rateOf(counter), std::pair(0LL, 0));
}

TEST(RateCounter, MeasuresASteadyFlow) {
    rtc::DrivenClock clock;
    RateCounter counter;
    for (int step = 0; step < 300; ++step) {
        counter.add(5);
        clock.advance(50ms);
    }
    EXPECT_EQ(rateOf(counter), std::pair(100LL, 3000));
}

} // namespace
} // namespace Common
