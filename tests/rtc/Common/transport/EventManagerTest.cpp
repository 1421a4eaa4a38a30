#include "Common/Sync.h"
#include "tests/rtc/Common/transport/Rig.h"

#include <latch>
#include <thread>

namespace Common::test {
namespace {

using support::eventually;
using testing::ElementsAre;

struct Step final : EventBase {
    explicit Step(std::function<void()> action) : EventBase(Check), action(std::move(action)) {}
    const std::function<void()> action;
};

struct Target final : EventArray {
    void onProcEvent(EventBase& event) override {
        EXPECT_FALSE(inside.exchange(true));
        static_cast<Step&>(event).action();
        inside = false;
    }
    std::atomic<bool> inside = false;
};

struct EventManager : Rig {
    void add(const Handle<Target>& target, bool urgent, std::function<void()> action) {
        events->addEvent(*target, makeHandle<Step>(std::move(action)), urgent);
    }
    void configure(const char* key, const char* value) {
        context->config.set(String("app.EventManager.") + key, value);
        events->applyConfigs();
    }
};

TEST_F(EventManager, EachTargetGetsItsEventsInOrderAndOnOneThreadAtATime) {
    configure("MaxProcessors", "4");
    constexpr int Count = 3000;
    const Handle<Target> targets[] = {makeHandle<Target>(), makeHandle<Target>()};
    int seen[4] = {};
    std::vector<std::jthread> producers;
    for (int lane = 0; lane < 4; ++lane) {
        producers.emplace_back([&, lane] {
            const Handle<Target>& target = targets[lane / 2];
            for (int i = 0; i < Count; ++i) {
                const auto step = makeHandle<Step>([&seen, lane, i] { EXPECT_EQ(seen[lane]++, i); });
                if (!events->tryRunHere(*target, *step))
                    events->addEvent(*target, step, lane % 2);
            }
        });
    }
    producers.clear();
    settle();
    EXPECT_THAT(seen, testing::Each(Count));
}

TEST_F(EventManager, ATargetIsFreeAgainAfterAnExceptionOnTheCallersThread) {
    struct Thrower final : EventArray {
        void onProcEvent(EventBase&) override { throw std::runtime_error("no"); }
    };
    const auto thrower = makeHandle<Thrower>();
    for (int i = 0; i < 2; ++i)
        EXPECT_THROW(events->tryRunHere(*thrower, *makeHandle<EventBase>(EventBase::Check)), std::runtime_error);
}

TEST_F(EventManager, JobsAndUrgentEventsGoFirst) {
    const auto first = makeHandle<Target>(), second = makeHandle<Target>();
    Texts order;
    events->post([&] {
        add(first, false, [&] { order.emplace_back("normal"); });
        add(second, true, [&] { order.emplace_back("urgent"); });
        events->post([&] { order.emplace_back("job"); });
        add(first, true, [&] { order.emplace_back("overtaking"); });
    });
    settle();
    EXPECT_THAT(order, ElementsAre("urgent", "job", "overtaking", "normal"));
}

TEST_F(EventManager, AsManyWorkAtOnceAsAreAllowed) {
    configure("MaxProcessors", "3");
    std::latch together(3);
    std::atomic<int> started = 0;
    for (int i = 0; i < 20; ++i) {
        events->post([&] {
            if (++started <= 3)
                together.arrive_and_wait();
        });
    }
    settle();
    EXPECT_EQ(statistic("EventManager.MaxCreateThreads"), 3);
}

TEST_F(EventManager, ABlockedProcessorIsReplacedAndSpareOnesEnd) {
    Event gate;
    std::atomic<int> done = 0;
    for (int i = 0; i < 3; ++i)
        events->post([&] { done += gate.wait(); });
    add(makeHandle<Target>(), false, [&] {
        while (done < 3)
            sleep(10);
    });
    add(makeHandle<Target>(), false, [&] {
        for (int i = 0; i < 3; ++i)
            gate.set();
    });
    ASSERT_TRUE(eventually([&] { return done == 3 && statistic("EventManager.FreeThreads") == 4; }));
    EXPECT_EQ(statistic("EventManager.WorkProcessors"), 1);

    clock.advance(179999ms);
    events->schd();
    EXPECT_EQ(statistic("EventManager.FreeThreads"), 4);
    clock.advance(1ms);
    events->schd();
    EXPECT_EQ(statistic("EventManager.FreeThreads"), 0);
    EXPECT_TRUE(eventually([&] { return statistic("EventManager.AllThreads") == 1; }));
}

TEST_F(EventManager, WorkWaitsForTheActivationAndIsDoneBeforeTheEnd) {
    const auto fresh = makeHandle<EventManagerI>(context);
    std::atomic<int> done = 0;
    fresh->post([&] { fresh->post([&] { ++done; }); });
    fresh->schd();
    fresh->applyConfigs();
    EXPECT_EQ(context->statistics.find("EventManager.AllThreads"), "0");
    fresh->shutdown();
    EXPECT_EQ(done, 1);
    EXPECT_TRUE(fresh->isStopped());

    fresh->addEvent(*makeHandle<Target>(), makeHandle<Step>([&] { ++done; }), false);
    EXPECT_EQ(done, 2);

    fresh->activate();
    fresh->post([&] {
        fresh->shutdown();
        ++done;
    });
    EXPECT_TRUE(eventually([&] { return done == 3; }));
}

TEST_F(EventManager, ClosingDropsTheJobsThatNeverRan) {
    const auto fresh = makeHandle<EventManagerI>(context);
    const auto held = std::make_shared<int>();
    fresh->post([fresh, held] { ADD_FAILURE(); });
    fresh->close();
    EXPECT_EQ(held.use_count(), 1);
}

TEST_F(EventManager, SettingsAreKeptWithinBounds) {
    const struct {
        const char *key, *value;
        int published;
    } cases[] = {{"MaxProcessors", "0", 1},     {"MaxProcessors", "40", 16},     {"MaxThreads", "5", 32},
                 {"CacheCallCount", "10", 100}, {"CacheCallTimeout", "3", 6000}, {"CacheCallTimeout", "999", 600000}};
    for (const auto& [key, value, published] : cases) {
        configure(key, value);
        EXPECT_EQ(statistic(("EventManager."s + key).c_str()), published) << key;
    }
}

TEST_F(EventManager, APeakIsEasierToBeatAfterADay) {
    const auto peakAfter = [&](unsigned period) {
        events->agentCallStarted();
        events->agentCallFinished(0, period);
        return statistic("EventManager.MaxAgentCallPeriod");
    };
    EXPECT_EQ(peakAfter(100), 100);
    EXPECT_EQ(peakAfter(60), 100);
    clock.advance(24h);
    EXPECT_EQ(peakAfter(60), 100);
    EXPECT_EQ(peakAfter(50), 100);
    EXPECT_EQ(peakAfter(60), 60);
    EXPECT_EQ(statistic("EventManager.AgentSuccessCall"), 5);
}

} // namespace
} // namespace Common::test
