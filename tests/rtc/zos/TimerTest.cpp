#include "rtc/src/zos/Timer.h"

#include "rtc/src/zos/OwnedTimer.h"
#include "rtc/src/zos/System.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>
#include <latch>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

struct Timer : testing::Test {
    Timer() {
        Zos_ModTaskStart({.name = "MVC",
                          .onMessage =
                              [this](const ZOS_MSG& message) {
                                  EXPECT_EQ(message.sender, ZOS_TASK_TIMER);
                                  EXPECT_EQ(message.type, message.get<ZOS_TIMEOUT>()->type);
                                  messages.push_back(*message.get<ZOS_TIMEOUT>());
                              }},
                         owner);
    }

    ZOS_TIMER_ID create(ZOS_TIMER_MODE mode, ZOS_TIMER_PROC procedure = {}) {
        ZOS_TIMER_ID id = ZOS_TIMER_NONE;
        EXPECT_EQ(Zos_TimerCreateX(owner, mode, 0, 0, std::move(procedure), id), ZOS_OK);
        return id;
    }

    void pass(std::chrono::milliseconds span) { runtime.loop().runFor(clock, span); }

    rtc::DrivenClock clock;
    const std::chrono::nanoseconds begin = rtc::monotonicTime();
    std::vector<std::chrono::nanoseconds> fired;
    const ZOS_TIMER_PROC stamp = [this](const ZOS_TIMEOUT&) { fired.push_back(rtc::monotonicTime() - begin); };
    std::vector<ZOS_TIMEOUT> messages;
    ZOS_TASK_ID owner = ZOS_TASK_NONE;
    support::ZosRuntime runtime;
};

TEST_F(Timer, ABusyTaskHasAtMostOneTimeoutOfATimerWaiting) {
    ZOS_TASK_ID busy = ZOS_TASK_NONE;
    std::atomic<int> timeouts = 0, expiries = 0;
    Zos_ModTaskStart({.name = "BUSY", .ownThread = true, .onMessage = [&](const ZOS_MSG&) { ++timeouts; }}, busy);
    std::latch released(1);
    Zos_ModPerform(busy, [&] { released.wait(); });

    ZOS_TIMER_ID id = ZOS_TIMER_NONE;
    Zos_TimerCreate(busy, ZOS_TIMER_PERIODIC, id);
    Zos_TimerStartX(id, 10);
    rtc::OwnedTimer owned;
    owned.startPeriodic(busy, 10ms, [&] { ++expiries; });
    pass(1s);
    released.count_down();
    Zos_ModPerformX(busy, [] {});
    EXPECT_EQ(timeouts, 1);
    EXPECT_EQ(expiries, 1);
}

TEST_F(Timer, AnOwnedTimerEndsWithItsOwnerEvenWhenItsExpiryIsQueued) {
    const auto note = [this] { stamp({}); };
    auto doomed = std::make_unique<rtc::OwnedTimer>();
    rtc::OwnedTimer killer, restarted;
    killer.startOnce(owner, 20ms, [&] { doomed.reset(); });
    doomed->startPeriodic(owner, 20ms, note);
    restarted.startOnce(owner, 10ms, note);
    restarted.startOnce(owner, 50ms, note);
    EXPECT_TRUE(restarted.isRunning());
    pass(1s);
    EXPECT_FALSE(restarted.isRunning());
    EXPECT_THAT(fired, ElementsAre(50ms));
}

TEST_F(Timer, LengthsAreRoundedUpToTicksAndZeroIsRefused) {
    for (const uint32_t length : {UINT32_MAX, 25u, 3u, 20u})
        EXPECT_EQ(Zos_TimerStartX(create(ZOS_TIMER_ONCE, stamp), length), ZOS_OK);
    EXPECT_EQ(Zos_TimerStart(create(ZOS_TIMER_ONCE), 0, 0, 0, stamp), ZOS_FAILED);
    pass(50 * 24h);
    EXPECT_THAT(fired, ElementsAre(10ms, 20ms, 30ms, 4294967300ms));
    EXPECT_TRUE(runtime.logged("WARN: TimerStartX time len(3ms) too short."));
    EXPECT_TRUE(runtime.logged("ERROR: TimerStart timer length is 0."));
}

TEST_F(Timer, AOneShotIsKeptOrDeletedByItsMode) {
    constexpr uint64_t Parameter = 0xFEDCBA9876543210;
    const auto kept = create(ZOS_TIMER_ONCE), deleted = create(ZOS_TIMER_ONCE_DELETE);
    Zos_TimerStart(kept, 3, 2000, Parameter);
    Zos_TimerStart(deleted, 4, 2000, 1);
    EXPECT_EQ(Zos_TimerStart(kept, 9, 10, 9), ZOS_FAILED);
    pass(1999ms);
    EXPECT_TRUE(Zos_TimerIsRun(kept));
    pass(1h);
    EXPECT_THAT(messages, ElementsAre(ZOS_TIMEOUT{kept, 3, Parameter}, ZOS_TIMEOUT{deleted, 4, 1}));
    EXPECT_FALSE(Zos_TimerIsRun(kept));
    EXPECT_EQ(Zos_TimerStartX(kept, 10), ZOS_OK);
    EXPECT_EQ(Zos_TimerStartX(deleted, 10), ZOS_FAILED);
}

TEST_F(Timer, APeriodicTimerKeepsItsBeatAndDoesNotCatchUp) {
    const auto id = create(ZOS_TIMER_PERIODIC, stamp);
    Zos_TimerStartX(id, 100);
    clock.advance(130ms);
    pass(70ms);
    clock.advance(1050ms);
    clock.setWallTime(0s);
    pass(100ms);
    Zos_TimerStop(id);
    pass(1s);
    EXPECT_THAT(fired, ElementsAre(130ms, 200ms, 1250ms, 1350ms));
}

TEST_F(Timer, AProcedureMayDeleteItsOwnTimerAndOneThatIsDueWithIt) {
    ZOS_TIMER_ID second = ZOS_TIMER_NONE;
    const auto first = create(ZOS_TIMER_PERIODIC, [&](const ZOS_TIMEOUT& timeout) {
        Zos_TimerDelete(timeout.id);
        Zos_TimerDelete(second);
        stamp(timeout);
    });
    second = create(ZOS_TIMER_ONCE, stamp);
    Zos_TimerStartX(first, 10);
    Zos_TimerStartX(second, 10);
    pass(1s);
    EXPECT_THAT(fired, ElementsAre(10ms));
}

TEST_F(Timer, AProcedureMayStopTheRuntime) {
    Zos_TimerStartX(create(ZOS_TIMER_PERIODIC, [](const ZOS_TIMEOUT&) { Zos_SysDestroy(); }), 10);
    Zos_TimerStartX(create(ZOS_TIMER_PERIODIC, stamp), 10);
    pass(1s);
    EXPECT_TRUE(fired.empty());
}

TEST_F(Timer, AQueuedTimeoutIsWithdrawnWithItsTimer) {
    for (const auto end : {Zos_TimerStop, Zos_TimerDelete}) {
        const auto id = create(ZOS_TIMER_ONCE);
        Zos_TimerStartX(id, 10);
        clock.advance(10ms);
        while (Zos_TimerIsRun(id))
            ASSERT_TRUE(runtime.loop().runOne());
        EXPECT_EQ(end(id), ZOS_OK);
        runtime.loop().runDue();
        EXPECT_TRUE(messages.empty());
    }
}

TEST_F(Timer, AFullQueueLosesNoTimeout) {
    Zos_TimerStartX(create(ZOS_TIMER_ONCE), 10);
    clock.advance(10ms);
    runtime.loop().runOne();
    while (Zos_ModPerform(owner, [] {}) == ZOS_OK) {
    }
    runtime.loop().runDue();
    EXPECT_EQ(messages.size(), 1u);
}

TEST_F(Timer, TheMainThreadIsWokenOnlyWhenATimerIsDue) {
    runtime.loop().runDue();
    EXPECT_EQ(runtime.loop().nextTimer(), std::nullopt);
    Zos_TimerStartX(create(ZOS_TIMER_ONCE), 5000);
    EXPECT_EQ(runtime.loop().nextTimer(), begin + 5s);
    pass(5s);
    EXPECT_EQ(runtime.loop().nextTimer(), std::nullopt);
}

TEST(ActiveTimer, FiresWithoutTheMainThreadByTheRealClockAndTheDrivenOne) {
    std::atomic<int> count = 0;
    const support::ZosRuntime runtime(true);
    ZOS_TIMER_ID id = ZOS_TIMER_NONE;
    Zos_TimerCreateX(
        ZOS_TASK_NONE, ZOS_TIMER_ONCE, 0, 0, [&](const ZOS_TIMEOUT&) { ++count; }, id);
    Zos_TimerStartX(id, 10);
    ASSERT_TRUE(support::eventually([&] { return count == 1; }));

    rtc::DrivenClock clock;
    Zos_TimerStartX(id, 3'600'000);
    EXPECT_TRUE(support::eventually([&] { return count == 2; }, [&] { clock.advance(10min); }));
}

} // namespace
