#include "Common/Sync.h"

#include "Common/Handle.h"
#include "Common/Thread.h"
#include "Common/Time.h"
#include "tests/rtc/Common/base/InParallel.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

namespace Common {
namespace {

bool isFree(RecMutex& mutex) {
    bool free = false;
    std::jthread([&] { free = std::unique_lock(mutex, std::try_to_lock).owns_lock(); }).join();
    return free;
}

TEST(RecMutex, GivesUpAllLevelsAndTakesThemBack) {
    RecMutex mutex;
    mutex.lockAll(3);
    {
        const ScopedUnlock unlocked(mutex);
        EXPECT_TRUE(isFree(mutex));
    }
    mutex.unlock();
    EXPECT_FALSE(isFree(mutex));
    EXPECT_EQ(mutex.unlockAll(), 2);
    EXPECT_TRUE(isFree(mutex));
}

TEST(RecMutex, OnlyItsOwnerCanUnlockIt) {
    RecMutex mutex;
    const std::lock_guard guard(mutex);
    std::jthread([&] {
        mutex.unlock();
        EXPECT_EQ(mutex.unlockAll(), 0);
    }).join();
    EXPECT_FALSE(isFree(mutex));
}

TEST(RecMutex, KeepsThreadsApart) {
    RecMutex mutex;
    int sum = 0;
    inParallel(5000, [&](int, int) {
        const std::lock_guard outer(mutex);
        const std::lock_guard inner(mutex);
        ++sum;
    });
    EXPECT_EQ(sum, 20000);
}

TEST(Event, KeepsAtMostEightSignals) {
    Event event;
    for (int i = 0; i < 10; ++i)
        event.set();
    int taken = 0;
    while (event.wait(1))
        ++taken;
    EXPECT_EQ(taken, 8);
}

TEST(Event, LosesNoWakeUpAmongSeveralWaiters) {
    Event turn;
    int sum = 0;
    turn.set();
    inParallel(2000, [&](int thread, int) {
        while (!turn.wait(thread % 2 ? Event::Forever : thread / 2)) {
        }
        ++sum;
        turn.set();
    });
    EXPECT_EQ(sum, 8000);
}

TEST(Event, MayBeDestroyedByItsWaiter) {
    for (int round = 0; round < 100; ++round) {
        auto event = std::make_unique<Event>();
        const std::jthread setter([raw = event.get()] { raw->set(); });
        event->wait();
        event.reset();
    }
}

struct Worker : Thread {
    void run() override { body(); }
    void onBlocked(bool sleeping) override {
        reports += sleeping ? 's' : 'w';
        yield();
        blocked.set();
    }

    std::function<void()> body;
    std::string reports;
    Event blocked;
};

TEST(Thread, LearnsOfEachWaitOnce) {
    RecMutex mutex;
    std::unique_lock held(mutex);
    const auto worker = makeHandle<Worker>();
    worker->body = [&] {
        const std::lock_guard contended(mutex);
        const std::lock_guard free(mutex);
        Event event;
        event.set();
        event.wait();
        sleep(0);
        event.wait(0);
        yield();
    };
    ASSERT_TRUE(worker->start(1));
    worker->blocked.wait();
    EXPECT_TRUE(worker->isRunning());
    held.unlock();
    ASSERT_TRUE(support::eventually([&] { return !worker->isRunning(); }));
    EXPECT_EQ(worker->reports, "wsww");
}

TEST(Thread, KeepsItselfAliveUntilItsBodyEnds) {
    Event go;
    Event destroyed;
    auto worker = makeHandle<Worker>();
    worker->body = [&go, token = std::shared_ptr<Event>(&destroyed, std::mem_fn(&Event::set))] { go.wait(); };
    ASSERT_TRUE(worker->start());
    worker.reset();
    EXPECT_FALSE(destroyed.wait(0));
    go.set();
    destroyed.wait();
}

} // namespace
} // namespace Common
