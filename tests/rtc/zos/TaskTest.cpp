#include "rtc/src/zos/Task.h"

#include "rtc/src/zos/System.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/Eventually.h"
#include "tests/support/ExpectedExceptions.h"

#include <future>
#include <gmock/gmock.h>
#include <latch>

using testing::ElementsAre;

namespace {

struct Task : testing::Test {
    static ZOS_TASK_ID start(ZOS_TASK definition) {
        ZOS_TASK_ID id = 0;
        EXPECT_EQ(Zos_ModTaskStart(std::move(definition), id), ZOS_OK);
        return id;
    }

    std::function<void()> note(std::string text) {
        return [this, text] { notes.push_back(text); };
    }

    std::vector<std::string> notes;
    support::ZosRuntime runtime;
};

TEST_F(Task, PassiveTasksGetOneMessageATurnInTheOrderOfSending) {
    const auto id = start({.name = "MSF", .onMessage = [&](const ZOS_MSG& message) {
                               EXPECT_EQ(message.sender, ZOS_TASK_MAIN);
                               EXPECT_EQ(message.get<int>(), nullptr);
                               notes.push_back(std::to_string(message.type) + *message.get<std::string>());
                           }});
    EXPECT_EQ(id, 240u);
    Zos_MsgSendX(ZOS_TASK_MAIN, id, 1, std::string("a"));
    Zos_ModPerform(ZOS_TASK_MAIN, note("main"));
    runtime.loop().post(note("host"));
    Zos_MsgSendX(ZOS_TASK_MAIN, id, 2, std::string("b"));
    EXPECT_TRUE(notes.empty());

    runtime.loop().runOne();
    EXPECT_THAT(notes, ElementsAre("1a"));
    runtime.loop().runDue();
    EXPECT_THAT(notes, ElementsAre("1a", "main", "host", "2b"));
}

TEST_F(Task, AThreadedTaskKeepsTheOrderOfEachSender) {
    constexpr int Senders = 4, Each = 500;
    const auto id = start({.name = "ARC", .queueSize = 5000, .ownThread = true});
    int next[Senders] = {};
    {
        std::vector<std::jthread> senders;
        for (int& expected : next)
            senders.emplace_back([&] {
                for (int number = 0; number < Each; ++number)
                    Zos_ModPerform(id, [&, number] { EXPECT_EQ(expected++, number); });
            });
    }
    ASSERT_EQ(Zos_ModPerformX(id, [&] { EXPECT_FALSE(runtime.loop().isCurrent()); }), ZOS_OK);
    EXPECT_THAT(next, testing::Each(Each));
}

TEST_F(Task, OnlyAQueueFarBeyondItsSizeRefusesUntilThereIsRoom) {
    const auto id = start({.name = "MVC"});
    for (int count = 0; count < 100'000; ++count)
        ASSERT_EQ(Zos_ModPerform(id, note("")), ZOS_OK);
    EXPECT_EQ(Zos_ModPerform(id, note("")), ZOS_FAILED);
    runtime.loop().runOne();
    EXPECT_EQ(Zos_ModPerform(id, note("")), ZOS_OK);
}

TEST_F(Task, WorkThatThrowsIsLoggedAndTheTaskGoesOn) {
    const support::ExpectedExceptions expected;
    const auto id = start({.name = "MVC", .ownThread = true});
    const auto thrower = [] { throw std::runtime_error("boom"); };
    Zos_ModPerform(id, thrower);
    EXPECT_EQ(Zos_ModPerformX(id, thrower), ZOS_FAILED);
    EXPECT_EQ(Zos_ModPerformX(id, note("after")), ZOS_OK);
    EXPECT_TRUE(runtime.logged("ERROR: MVC exception:boom"));
}

TEST_F(Task, AFailedStartLeavesNothingBehind) {
    ZOS_TASK_ID id = 0;
    const auto failing = [&](ZOS_TASK_ID own) {
        EXPECT_EQ(own, id);
        EXPECT_EQ(Zos_ModPerform(own, note("ran")), ZOS_OK);
        return ZOS_FAILED;
    };
    const auto exit = [&](ZOS_TASK_ID) { notes.push_back("exit"); };
    EXPECT_EQ(Zos_ModTaskStart({.name = "MVD", .ownThread = true, .init = failing, .exit = exit}, id), ZOS_FAILED);
    EXPECT_EQ(id, ZOS_TASK_NONE);
    EXPECT_TRUE(runtime.logged("ZOS: ERROR: module task<MVD> init failed."));
    EXPECT_TRUE(notes.empty());

    start({.name = "MVD"});
    for (const char* name : {"MVD", "", "NINECHARS"})
        EXPECT_EQ(Zos_ModTaskStart({.name = name, .ownThread = true}, id), ZOS_FAILED) << name;
}

TEST_F(Task, WorkQueuedByTheInitRunsAfterIt) {
    const auto id = start({.name = "A", .ownThread = true, .init = [&](ZOS_TASK_ID own) {
                               Zos_ModPerform(own, note("work"));
                               notes.push_back("init");
                               return ZOS_OK;
                           }});
    Zos_ModPerformX(id, [] {});
    EXPECT_THAT(notes, ElementsAre("init", "work"));
}

TEST_F(Task, StoppingWaitsForTheWorkInHandAndDropsTheRest) {
    for (const bool ownThread : {true, false}) {
        notes.clear();
        const auto id =
            start({.name = "A", .ownThread = ownThread, .exit = [&](ZOS_TASK_ID) { notes.push_back("exit"); }});
        std::latch begun(1);
        Zos_ModPerform(id, [&] {
            Zos_ModPerform(id, note("dropped"));
            begun.count_down();
            EXPECT_TRUE(support::eventually([&] { return Zos_ModPerformX(id, [] {}) == ZOS_FAILED; }));
            EXPECT_TRUE(Zos_ModTaskLock(id));
            notes.push_back("work");
        });
        auto stopped = std::async(std::launch::async, [&] {
            begun.wait();
            return Zos_ModTaskStop(id);
        });
        runtime.loop().runDue();
        EXPECT_EQ(stopped.get(), ZOS_OK);
        EXPECT_THAT(notes, ElementsAre("work", "exit"));
        EXPECT_EQ(Zos_ModTaskStop(id), ZOS_FAILED);
    }
}

TEST_F(Task, ATaskMayStopItself) {
    for (const bool ownThread : {true, false}) {
        std::atomic<bool> stopped = false;
        const auto id = start({.name = "A", .ownThread = ownThread});
        Zos_ModPerform(id, [&stopped, id] { stopped = Zos_ModTaskStop(id) == ZOS_OK; });
        EXPECT_TRUE(runtime.runUntil([&] { return stopped.load(); }));
    }
}

TEST_F(Task, AWaitingCallRunsInlineOnItsOwnThreadAndElsewhereWaits) {
    const auto id = start({.name = "STSU", .ownThread = true});
    EXPECT_EQ(Zos_ModPerformX(ZOS_TASK_MAIN, note("inline")), ZOS_OK);
    std::atomic<bool> done = false;
    Zos_ModPerform(id, [&] {
        Zos_ModPerformX(ZOS_TASK_MAIN, [&] { notes.push_back(runtime.loop().isCurrent() ? "main" : "elsewhere"); });
        Zos_ModPerformX(id, note("after"));
        done = true;
    });
    ASSERT_TRUE(runtime.runUntil([&] { return done.load(); }));
    EXPECT_THAT(notes, ElementsAre("inline", "main", "after"));
}

TEST_F(Task, TheMainThreadCanStopATaskThatIsWaitingForIt) {
    const auto id = start({.name = "STSU", .ownThread = true});
    std::latch begun(1);
    int result = ZOS_OK;
    Zos_ModPerform(id, [&] {
        begun.count_down();
        result = Zos_ModPerformX(ZOS_TASK_MAIN, note("too late"));
    });
    begun.wait();
    Zos_ModTaskStop(id);
    runtime.loop().runDue();
    EXPECT_EQ(result, ZOS_FAILED);
    EXPECT_TRUE(notes.empty());
}

TEST_F(Task, StoppingTheRuntimeReleasesWhoeverWaitsForIt) {
    auto waiting = std::async(std::launch::async, [&] { return Zos_ModPerformX(ZOS_TASK_MAIN, note("too late")); });
    Zos_SysDestroy();
    EXPECT_EQ(waiting.get(), ZOS_FAILED);
}

TEST_F(Task, TheTaskLockIsRecursiveAndKeepsOthersOut) {
    const auto id = start({.name = "MSF"});
    int count = 0;
    const auto increase = [&] {
        for (int round = 0; round < 2000; ++round) {
            const auto outer = Zos_ModTaskLock(id);
            const auto inner = Zos_ModTaskLock(id);
            ++count;
        }
    };
    std::thread other(increase);
    increase();
    other.join();
    EXPECT_EQ(count, 4000);
    EXPECT_FALSE(Zos_ModTaskLock(id + 1));
}

} // namespace
