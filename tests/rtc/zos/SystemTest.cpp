#include "rtc/src/zos/System.h"

#include "rtc/src/zos/Event.h"
#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/Time.h"
#include "rtc/src/zos/Timer.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// A timer's message goes to a passive task, which hands it to a threaded one, whose event comes back to the main thread
// and into the log.
TEST(System, RunsTasksTimersEventsAndTheLogTogetherAndStopsClean) {
    constexpr ZOS_EVNT<int64_t> Beat{"beat"};
    rtc::DrivenClock clock;
    clock.setWallTime(1000s);
    std::vector<int64_t> beats;
    std::vector<std::string> exits;
    support::ZosRuntime runtime;
    Zos_CfgSetLogFile("mtc.log");
    Zos_CfgSetLogFileSize(100);
    Zos_CfgSetLogBufSize(100);

    const auto witness = std::make_shared<int>();
    ZOS_TASK_ID worker = 0, passive = 0;
    ZOS_TIMER_ID timer = 0;
    Zos_ModTaskStart({.name = "WORKER", .ownThread = true, .exit = [&](ZOS_TASK_ID) { exits.push_back("worker"); }},
                     worker);
    const auto onTimeout = [&, witness](const ZOS_MSG&) {
        Zos_ModPerform(worker, [&, now = Zos_Time()] { Zos_ModPubEvnt(Beat, now); });
    };
    const auto onExit = [&](ZOS_TASK_ID) { exits.push_back(Zos_TimerDelete(timer) == ZOS_OK ? "passive" : "late"); };
    Zos_ModTaskStart({.name = "PASSIVE", .exit = onExit, .onMessage = onTimeout}, passive);
    const auto subscription = Zos_ModSubEvnt(Beat, ZOS_TASK_MAIN, [&](int64_t time) {
        beats.push_back(time);
        Zos_LogPrint("MTC", ZOS_LOG_INFO, "beat %ld", time);
    });
    Zos_TimerCreate(passive, ZOS_TIMER_PERIODIC, timer);
    Zos_TimerStart(timer, 1, 1000, 0);

    runtime.loop().runFor(clock, 4s);
    ASSERT_TRUE(runtime.runUntil([&] { return beats.size() == 4; }));
    EXPECT_THAT(beats, ElementsAre(1001, 1002, 1003, 1004));
    EXPECT_EQ(Zos_GetNsTime(), 1004'000'000'000u);

    const long holders = witness.use_count();
    Zos_ModPerform(ZOS_TASK_MAIN, [witness] { FAIL() << "ran after the stop"; });
    Zos_SysDestroy();
    EXPECT_EQ(witness.use_count(), holders - 1);
    runtime.loop().runFor(clock, 4s);
    EXPECT_THAT(exits, ElementsAre("passive", "worker"));
    EXPECT_THAT(support::readFile(runtime.folder / "mtc.log.1"), HasSubstr("MTC: INFO: beat 1001\n"));
    EXPECT_THAT(support::readFile(runtime.folder / "mtc.log"), HasSubstr("MTC: INFO: beat 1004\n"));
}

TEST(System, RunsUntilEachStartIsMatchedAndWithoutAHostHasItsOwnMainThread) {
    std::thread::id main;
    const auto ask = [&] { return Zos_ModPerformX(ZOS_TASK_MAIN, [&] { main = std::this_thread::get_id(); }); };
    for (int life = 0; life < 2; ++life) {
        Zos_SysDestroy();
        EXPECT_EQ(ask(), ZOS_FAILED);
        Zos_SysInit();
        Zos_SysInit();
        Zos_SysDestroy();
        EXPECT_EQ(ask(), ZOS_OK);
        EXPECT_NE(main, std::this_thread::get_id());
        Zos_SysDestroy();
        EXPECT_EQ(ask(), ZOS_FAILED);
    }
}

TEST(System, MayBeStoppedWhileOtherThreadsUseIt) {
    constexpr ZOS_EVNT<int> Noise{"noise"};
    std::atomic<int> heard = 0;
    const auto use = [&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            ZOS_TASK_ID task = 0;
            ZOS_TIMER_ID timer = 0;
            Zos_ModTaskStart({.name = "BUSY", .ownThread = true, .onMessage = [](const ZOS_MSG&) {}}, task);
            const auto subscription = Zos_ModSubEvnt(Noise, task, [&](int) { ++heard; });
            Zos_TimerCreate(task, ZOS_TIMER_ONCE_DELETE, timer);
            Zos_TimerStartX(timer, 10);
            Zos_ModPubEvnt(Noise, 0);
            Zos_ModPerformX(task, [] { Zos_ModPerformX(ZOS_TASK_MAIN, [] {}); });
            Zos_ModTaskStop(task);
            std::this_thread::yield();
        }
    };
    const std::jthread users[] = {std::jthread(use), std::jthread(use)};
    for (int life = 0; life < 20; ++life) {
        Zos_CfgSetTimerActive(life % 2);
        Zos_SysInit();
        EXPECT_TRUE(support::eventually([&, before = heard.load()] { return heard > before; }));
        Zos_SysDestroy();
    }
}

} // namespace
