#include "app/base/Combine.h"
#include "app/base/Share.h"
#include "app/base/Subject.h"
#include "tests/app/support/Await.h"

#include <gmock/gmock.h>

namespace mirovo {
namespace {

using support::Recorder;
using testing::ElementsAre;

const Error broken{"broken", 7};

/// A signal whose runs the test drives by hand.
struct Source {
    std::vector<Sink<int>> runs;
    int cancelled = 0;
    Signal<int> signal{[this](const Sink<int>& sink) {
        runs.push_back(sink);
        sink.onDispose([this] { ++cancelled; });
    }};
    ~Source() { runs.clear(); }
};

Signal<int> from(std::vector<int> values) {
    return Signal<int>([values](const Sink<int>& sink) {
        for (const int value : values)
            sink.send(value);
        sink.complete();
    });
}

TEST(Signal, RunsOncePerSubscriptionAndIsCancelledThroughOperators) {
    Source source;
    const auto chain = source.signal.map([](int value) { return value * 2; }).distinct();
    EXPECT_TRUE(source.runs.empty());

    const Recorder stays(chain);
    Disposable goes = chain.listen([] { ADD_FAILURE(); });
    goes.dispose();
    EXPECT_EQ(source.cancelled, 1);

    for (const auto& run : source.runs)
        run.succeed(4);
    source.runs[0].send(5);
    EXPECT_THAT(stays.values, ElementsAre(8));
    EXPECT_TRUE(stays.completed);
}

TEST(Signal, Operators) {
    const auto source = from({1, 1, 2, 3, 3});
    const auto failsAtThree = source.tryMap([](int v) { return v < 3 ? Result<int>(v) : broken; });
    const std::pair<Signal<int>, std::vector<int>> cases[] = {
        {source.distinct(), {1, 2, 3}},
        {source.filter([](int v) { return v != 1; }), {2, 3, 3}},
        {source.take(3), {1, 1, 2}},
        {source.skip(3), {3, 3}},
        {source.first().startWith(9), {9, 1}},
        {source.take(2).flatMap([](int v) {
             return from({v, 0});
         }),
         {1, 0, 1, 0}},
        {failsAtThree.catchError([](const Error& e) { return Signal<int>::just(int(e.code)); }), {1, 1, 2, 7}},
        {merge(source.first(), from({5})), {1, 5}},
        {source.takeUntil(Signal<Unit>::just({})), {}},
        {source.takeUntil(Signal<Unit>::empty()), {1, 1, 2, 3, 3}},
    };
    for (const auto& [signal, expected] : cases)
        for (int subscription = 0; subscription < 2; ++subscription) {
            const Recorder recorder(signal);
            EXPECT_EQ(recorder.values, expected);
            EXPECT_TRUE(recorder.completed);
        }
}

TEST(Signal, TellsSuccessFromMereCompletion) {
    const auto trace = [](const Signal<int>& signal) {
        std::string log;
        signal.afterValue([&] { log += "after "; })
            .onSuccess([&] { log += "success "; })
            .onEmpty([&] { log += "empty "; })
            .finally([&] { log += "finally "; })
            .start([&] { log += "value "; }, [&] { log += "error "; });
        return log;
    };
    EXPECT_EQ(trace(Signal<int>::just(1)), "value after success finally ");
    EXPECT_EQ(trace(Signal<int>::empty()), "empty finally ");
    EXPECT_EQ(trace(Signal<int>::fail(broken)), "finally error ");
}

TEST(Signal, FlatMapWaitsForAllAndFailsWithTheFirst) {
    Source inner;
    const auto both = from({1, 2}).flatMap([&] { return inner.signal; });
    const Recorder completes(both);
    inner.runs[0].complete();
    EXPECT_FALSE(completes.completed);
    inner.runs[1].complete();
    EXPECT_TRUE(completes.completed);

    const Recorder fails(both);
    inner.runs[2].fail(broken);
    EXPECT_EQ(fails.error, broken);
    EXPECT_TRUE(inner.runs[3].isClosed());
}

TEST(Signal, CombinesOnceEveryInputHasSent) {
    Subject<bool> a, b;
    const Recorder all(allOf(a, !b));
    const Recorder sums(combineLatest(a, b, from({10})).map([](bool x, bool y, int z) { return x + y + z; }));
    a.send(true);
    b.send(true);
    b.send(false);
    EXPECT_THAT(all.values, ElementsAre(false, true));
    EXPECT_THAT(sums.values, ElementsAre(12, 11));
}

TEST(Signal, SharedSourceRunsFromTheFirstSubscriberToTheLast) {
    Source source;
    const auto shared = share(source.signal);
    {
        const Recorder first(shared), second(shared);
        ASSERT_EQ(source.runs.size(), 1u);
        source.runs[0].send(3);
        EXPECT_THAT(first.values, ElementsAre(3));
        EXPECT_THAT(second.values, ElementsAre(3));
    }
    EXPECT_EQ(source.cancelled, 1);
    const Recorder later(shared);
    EXPECT_EQ(source.runs.size(), 2u);
}

TEST(Signal, EndsWithAQtOwnerEvenInsideItsOwnDelivery) {
    Subject<int> subject;
    auto owner = std::make_unique<QObject>();
    const auto log = std::make_shared<std::vector<int>>();
    subject.subscribe(owner.get(), [&owner, log](int value) {
        owner.reset();
        log->push_back(value);
    });
    subject.subscribe(owner.get(), [] { ADD_FAILURE(); });
    subject.send(1);
    subject.send(2);
    EXPECT_THAT(*log, ElementsAre(1));
    EXPECT_EQ(log.use_count(), 1);
}

TEST(Subject, AllowsSendingAndSubscribingWithinADelivery) {
    Subject<int> subject;
    DisposeBag bag;
    std::vector<int> log;
    subject.send(9);
    subject.first().subscribe(bag, [&](int value) {
        log.push_back(value);
        subject.subscribe(bag, [&](int late) { log.push_back(100 + late); });
        subject.send(2);
    });
    subject.subscribe(bag, [&](int value) { log.push_back(10 + value); });
    subject.send(1);
    EXPECT_THAT(log, ElementsAre(1, 12, 102, 11));
}

TEST(Subject, FreesItsSubscribersWhenItGoes) {
    const auto held = std::make_shared<int>();
    Subject<int>().map([](int value) { return value; }).start([held] {});
    EXPECT_EQ(held.use_count(), 1);
}

TEST(DisposeBag, GivesBackWithoutDisposing) {
    int disposed = 0;
    Disposable taken;
    {
        DisposeBag bag;
        bag.add(Disposable([&] { disposed += 1; }));
        taken = bag.remove(bag.add(Disposable([&] { disposed += 10; })));
    }
    EXPECT_EQ(disposed, 1);
    taken = {};
    EXPECT_EQ(disposed, 11);
}

} // namespace
} // namespace mirovo
