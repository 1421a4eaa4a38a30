#include "app/base/Property.h"
#include "tests/app/support/Await.h"

#include <gmock/gmock.h>

namespace mirovo {
namespace {

using support::Recorder;
using testing::ElementsAre;

struct Person {
    Property<QString> name;
};

TEST(Property, PathFollowsANewObjectAWriteAndNoObject) {
    Property<std::shared_ptr<Person>> holder;
    const Recorder names(follow(holder.signal(), &Person::name));
    const auto first = std::make_shared<Person>();
    first->name = "a";
    holder = first;
    first->name = "b";
    holder = std::make_shared<Person>();
    first->name = "stale";
    holder()->name = "c";
    holder = nullptr;
    EXPECT_THAT(names.values, ElementsAre(QString(), "a", "b", QString(), "c", QString()));
    EXPECT_FALSE(names.hasEnded());
}

TEST(Property, AllEndUpWithTheLastValueWhenAFollowerWrites) {
    Property<int> number = 0;
    const auto clamp = number.changes().listen([&](int value) { value > 5 ? number.set(5) : void(); });
    const Recorder seen(number.signal());
    number = 9;
    EXPECT_EQ(seen.values.back(), 5);
}

TEST(Property, BindingAndFollowersMayOutliveIt) {
    Subject<int> source;
    auto number = std::make_unique<Property<int>>();
    number->bind(source);
    const auto signal = number->signal();
    const auto destroyer = number->changes().listen([&](int value) { value == 2 ? number.reset() : void(); });
    const Recorder early(signal);
    for (const int value : {1, 2, 3})
        source.send(value);
    EXPECT_THAT(early.values, ElementsAre(0, 1));
    EXPECT_TRUE(Recorder(signal).values.empty());
}

} // namespace
} // namespace mirovo
