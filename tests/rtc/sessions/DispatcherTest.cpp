#include "rtc/sessions/msf/Msf.h"
#include "rtc/sessions/rme/Rme.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gtest/gtest.h>

namespace {

constexpr char Rain[] = "rain";

struct Dispatcher : testing::Test {
    Dispatcher() { start(); }
    ~Dispatcher() override { Rsd_Stop(); }

    void start() {
        Rsd_Start([this](const RsdNtfn& notification) { calls += "app:" + notification.name + " "; });
    }

    support::ZosRuntime runtime;
    std::string calls;
};

TEST_F(Dispatcher, SubscribersHearOnlyTheirOwnConstantAndBeforeTheApp) {
    RSD_SUBSCRIPTION once;
    once = Rsd_EnbRegNtfnCb(Rain, [&](const RsdNtfn& notification) {
        once.reset();
        calls += "kit:" + std::to_string(notification.object) + " ";
    });
    std::thread([] {
        Rsd_EnbLeaveNtfn(Rain, 1);
        Rsd_EnbLeaveNtfnM(Rain, 2);
        Rsd_EnbLeaveNtfnM(Rain, 3);
    }).join();
    EXPECT_EQ(calls, "");
    runtime.loop().runDue();
    EXPECT_EQ(calls, "app:rain kit:2 app:rain app:rain ");
}

TEST_F(Dispatcher, WhatWasPostedBeforeAStopNeverReachesTheNextStart) {
    std::thread poster([] {
        while (Rsd_EnbLeaveNtfn(Rain) == ZOS_OK && Rsd_TqPerform(RSD_TQ_WORKER_1, [] {}) == ZOS_OK)
            std::this_thread::sleep_for(std::chrono::microseconds(50));
    });
    while (calls.empty())
        runtime.loop().runOne();
    Rsd_EnbLeaveNtfn(Rain);
    Rsd_Stop();
    poster.join();

    calls.clear();
    start();
    runtime.loop().runDue();
    EXPECT_EQ(calls, "");
}

TEST_F(Dispatcher, EnablersStartOnceAndStopInOrder) {
    for (const std::string name : {"a", "b", "a", "broken"}) {
        const auto start = [&] {
            calls += "+" + name;
            return Zos_Result(name != "broken");
        };
        EXPECT_EQ(Rsd_EnbStart(name, start, [this, name] { calls += "-" + name; }), Zos_Result(name != "broken"));
    }
    Rsd_Stop();
    EXPECT_EQ(calls, "+a+b+broken-a-b");
}

TEST_F(Dispatcher, TheRingEnablerKeepsItsFolderUntilTheStop) {
    Rme_RingSetDir("bells");
    for (int start = 0; start < 2; ++start)
        ASSERT_EQ(Rme_EnbStart(), ZOS_OK);
    EXPECT_EQ(Rme_RingGetDir(), "bells");
    Rsd_Stop();
    EXPECT_EQ(Rme_RingGetDir(), "ring");
}

TEST_F(Dispatcher, TheFrameworkOffersEventsUntilAComponentTakesThem) {
    ASSERT_EQ(Msf_TaskStart(), ZOS_OK);
    for (const std::string name : {"passes", "takes", "takes", "late"}) {
        const auto onEvent = [this, name](const ZOS_MSG&) {
            calls += name + " ";
            return Zos_Result(name == "takes");
        };
        MSF_COMP_ID id = 0;
        EXPECT_EQ(Msf_CompStart({.name = name, .stop = [this] { calls += "-"; }, .onEvent = onEvent}, id), ZOS_OK);
    }
    Zos_MsgSendX(ZOS_TASK_MAIN, Msf_GetTaskId(), 0, MvcEvnt{});
    runtime.loop().runDue();
    EXPECT_EQ(Msf_TaskStop(), ZOS_OK);
    EXPECT_EQ(Msf_TaskStop(), ZOS_FAILED);
    EXPECT_EQ(calls, "passes takes ---");
}

} // namespace
