#include "app/base/MainQueue.h"
#include "tests/app/support/Await.h"

#include <gmock/gmock.h>

#include <thread>

namespace mirovo {
namespace {

using testing::ElementsAre;

TEST(MainQueue, TimersFireInOrderEachAtItsOwnMoment) {
    TestClock clock(QDateTime::fromMSecsSinceEpoch(0));
    DisposeBag bag;
    std::vector<qint64> log;
    const auto note = [&] { log.push_back(MainQueue::now().toMSecsSinceEpoch()); };
    Disposable ticks = MainQueue::every(1s, note);
    MainQueue::after(bag, 1500ms, [&] { MainQueue::after(bag, 100ms, note); });
    MainQueue::after(bag, 2500ms, [&] { ticks.dispose(); });
    MainQueue::after(10ms, note).dispose();
    clock.advance(1min);
    EXPECT_THAT(log, ElementsAre(1000, 1600, 2000));
    EXPECT_EQ(MainQueue::now().toSecsSinceEpoch(), 60);
}

TEST(MainQueue, CountsDownToZero) {
    TestClock clock;
    const support::Recorder left(MainQueue::countdown(2));
    EXPECT_THAT(left.values, ElementsAre(2));
    clock.advance(2s);
    EXPECT_THAT(left.values, ElementsAre(2, 1, 0));
    EXPECT_TRUE(left.completed);
}

TEST(MainQueue, RunsOnTheRealClockAndTakesPostsFromOtherThreads) {
    DisposeBag gone;
    MainQueue::post(gone, [] { ADD_FAILURE(); });
    gone.clear();
    std::thread::id ranOn;
    std::thread([&] { MainQueue::post([&] { ranOn = std::this_thread::get_id(); }); }).join();
    EXPECT_THAT(support::await(MainQueue::interval(1ms).take(3)).values, ElementsAre(1, 2, 3));
    EXPECT_EQ(ranOn, std::this_thread::get_id());
}

} // namespace
} // namespace mirovo
