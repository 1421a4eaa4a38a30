#include "rtc/src/zos/Event.h"

#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr ZOS_EVNT<std::string> Greeting{"greeting"};
constexpr ZOS_EVNT<std::string> Farewell{"farewell"};

struct Event : testing::Test {
    ZOS_SUBSCRIPTION listen(ZOS_EVNT<std::string> event, const std::string& who, ZOS_TASK_ID task = ZOS_TASK_MAIN) {
        return Zos_ModSubEvnt(event, task, [this, who](std::string text) { heard.push_back(who + std::move(text)); });
    }

    std::vector<std::string> heard;
    support::ZosRuntime runtime;
};

TEST_F(Event, EachSubscriberOfTheNameGetsItsOwnCopy) {
    const ZOS_SUBSCRIPTION subscriptions[] = {listen(Greeting, "a:"), listen(Farewell, "b:"), listen(Greeting, "c:")};
    std::string text = "hello";
    EXPECT_EQ(Zos_ModPubEvnt(Greeting, text), ZOS_OK);
    EXPECT_EQ(Zos_ModPubEvnt(ZOS_EVNT<int>{"greeting"}, 1), ZOS_OK);
    text = "changed";
    EXPECT_TRUE(heard.empty());
    runtime.loop().runDue();
    EXPECT_THAT(heard, ElementsAre("a:hello", "c:hello"));
}

TEST_F(Event, UnsubscribingWithdrawsWhatIsOnItsWay) {
    auto leaving = listen(Greeting, "a:");
    const auto staying = listen(Greeting, "b:");
    Zos_ModPubEvnt(Greeting, "1");
    Zos_ModUnSubEvnt(leaving);
    Zos_ModPubEvnt(Greeting, "2");
    runtime.loop().runDue();
    EXPECT_THAT(heard, ElementsAre("b:1", "b:2"));
}

TEST_F(Event, AFullQueueIsReportedAndCostsTheOthersNothing) {
    ZOS_TASK_ID small = ZOS_TASK_NONE;
    EXPECT_FALSE(listen(Greeting, "", small));
    Zos_ModTaskStart({.name = "SMALL"}, small);
    for (int count = 1; count < 100'000; ++count)
        Zos_ModPerform(small, [] {});
    const ZOS_SUBSCRIPTION subscriptions[] = {listen(Greeting, "a:", small), listen(Greeting, "b:")};
    EXPECT_EQ(Zos_ModPubEvnt(Greeting, "1"), ZOS_OK);
    EXPECT_EQ(Zos_ModPubEvnt(Greeting, "2"), ZOS_FAILED);
    runtime.loop().runDue();
    EXPECT_THAT(heard, ElementsAre("a:1", "b:1", "b:2"));
}

} // namespace
