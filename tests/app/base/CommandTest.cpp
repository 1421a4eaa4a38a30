#include "app/base/Command.h"
#include "tests/app/support/Await.h"

#include <gmock/gmock.h>

namespace mirovo {
namespace {

using support::Recorder;
using testing::ElementsAre;

TEST(Command, RunsOnceAtATimeAndReplaysItsExecution) {
    Subject<int> answer;
    int runs = 0;
    const Command<int, int> command([&](int input) {
        ++runs;
        return answer.first().map([input](int value) { return input + value; });
    });
    const Recorder enabled(command.enabled());
    const Recorder values(command.values());

    const Signal<int> execution = command.execute(10);
    EXPECT_EQ(support::errorOf(command.execute(20)).domain, Error::commandDomain);
    answer.send(1);

    EXPECT_EQ(support::valueOf(execution), 11);
    EXPECT_EQ(runs, 1);
    EXPECT_THAT(values.values, ElementsAre(11));
    EXPECT_THAT(enabled.values, ElementsAre(true, false, true));
}

TEST(Command, ObeysItsConditionAndIsFreeAgainWhenItsErrorArrives) {
    Property<bool> valid = false;
    const Command<> command(valid.signal(), [] { return Signal<int>::fail({"refused", 1}); });
    const Recorder enabledAtError(command.errors().map([&] { return command.isEnabled(); }));
    command.execute();
    valid = true;
    command.execute();
    EXPECT_THAT(enabledAtError.values, ElementsAre(true));
}

TEST(Command, MayBeRunAgainByWhoeverSeesItFree) {
    Subject<> answer;
    Property<bool> valid = true;
    const Command<> command(valid.signal(), [&] { return answer.first(); });
    command.execute();
    const Disposable retry = command.enabled().filter(std::identity()).first().listen([&] { command.execute(); });
    answer.send();
    valid = true;
    EXPECT_TRUE(command.isExecuting());
    EXPECT_FALSE(command.isEnabled());
}

TEST(Command, TakesItsExecutionWithIt) {
    bool cancelled = false;
    std::optional<Sink<int>> request;
    Command<>([&] {
        return Signal<int>([&](const Sink<int>& sink) {
            request = sink;
            sink.onDispose([&] { cancelled = true; });
        });
    }).execute();
    EXPECT_TRUE(cancelled);
}

TEST(CommandSlot, BelongsToWhoeverFilledItLast) {
    CommandSlot<int> slot;
    std::vector<int> log;
    const Command<int> earlier([&](int input) { log.push_back(-input); });
    slot.fill(earlier);
    {
        const Command<int> later([&](int input) { log.push_back(input); });
        slot.fill(later);
        slot.clear(earlier);
        slot.execute(1);
    }
    slot.execute(2);
    slot.fill(earlier);
    slot.execute(3);
    slot.clear(earlier);
    slot.execute(4);
    EXPECT_THAT(log, ElementsAre(1, -3));
}

} // namespace
} // namespace mirovo
