#include "app/stack/QtMainQueue.h"

// The stack's headers must compile after Qt's and beside the models of the same names.
#include "app/data/Message.h"
#include "app/data/User.h"
#include "rtc/arc/ArcAgents.h"
#include "rtc/src/zos/OwnedTimer.h"
#include "rtc/src/zos/Slots.h"
#include "rtc/src/zos/System.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/clock/JointClock.h"

#include <QThread>

#include <gmock/gmock.h>
#include <thread>

using namespace mirovo;

namespace {

static_assert(std::is_class_v<User> && std::is_class_v<Message>);

struct StackOnQt : testing::Test {
    StackOnQt() {
        Zos_CfgSetMainQueue(std::make_shared<QtMainQueue>());
        Zos_SysInit();
    }
    ~StackOnQt() override {
        Zos_SysDestroy();
        Zos_CfgSetMainQueue(nullptr);
    }
};

TEST_F(StackOnQt, WorkAndTimersFromAnotherThreadRunOnQtsMainThread) {
    std::vector<QThread*> threads;
    const auto note = [&] { threads.push_back(QThread::currentThread()); };
    rtc::OwnedTimer timer;
    std::thread([&] {
        Zos_ModPerform(ZOS_TASK_MAIN, note);
        timer.startOnce(ZOS_TASK_MAIN, 20ms, note);
    }).join();
    ASSERT_TRUE(support::runUntil([&] { return threads.size() == 2; }));
    EXPECT_THAT(threads, testing::Each(QThread::currentThread()));
}

TEST_F(StackOnQt, OneClockMovesTheAppTheStackAndThePeers) {
    struct {
        std::chrono::seconds passed{};
        void advance(std::chrono::seconds span) { passed += span; }
    } peer;
    TestClock appClock;
    support::JointClock clock(appClock);
    clock.include(peer);

    std::string order;
    rtc::OwnedTimer stackTimer;
    stackTimer.startPeriodic(ZOS_TASK_MAIN, 700ms, [&] { order += 's'; });
    DisposeBag bag;
    MainQueue::every(bag, 1s, [&] { order += 'a'; });
    clock.advance(1500ms);
    clock.advance(1550ms);
    EXPECT_EQ(order, "sasassa");
    EXPECT_EQ(peer.passed, 3s);
}

} // namespace
