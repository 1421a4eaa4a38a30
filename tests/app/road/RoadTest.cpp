// Two people, each with the real app on the real stack in a process of its own, from the first start to the income.

#include "tests/app/road/Secrets.h"
#include "tests/app/road/TwoPhones.h"

#include <gmock/gmock.h>

namespace road {
namespace {

using testing::ElementsAre;
using testing::Key;

constexpr auto Praise = "十分钟就把我的问题讲透了";

class Road : public TwoPhones {
protected:
    void hostPauses() {
        host.tap("countdownBtn");
        host.awaitText("开始计时");
        guest.awaitText(Paused);
        const std::string served = host.text("timeLabel");
        host.awaitNothingOf(guest);
        guest.awaitNothingOf(host);
        EXPECT_EQ(host.text("timeLabel"), served);
        EXPECT_EQ(guest.text("timeLabel"), served);
    }

    void guestEvaluates() {
        guest.tap("我的");
        guest.tap("我的订单");
        guest.tap("待评价");
        guest.tap("去评价");
        guest.type("contentView", Praise);
        guest.tap("提交评价");
        guest.awaitText("评价成功");
    }

    void hostReadsTheEvaluation() {
        host.tap("我的");
        host.tap("收到评价");
        EXPECT_TRUE(host.sees(Praise));
        EXPECT_TRUE(host.sees(GuestName));
        host.tap("backButton");
    }

    /// That the store's token is found shows that the search works.
    void expectNoSecretButInTheStore() {
        for (Phone* phone : {&host, &guest}) {
            EXPECT_TRUE(phone->quit());
            EXPECT_THAT(Secrets(farSide).findIn(phone->home()), ElementsAre(Key("data/secrets.json")));
            EXPECT_FALSE(std::filesystem::is_empty(phone->home() / "cache/mtc/log"));
        }
    }
};

TEST_F(Road, LeadsFromAPublishedSlotThroughTheMeetingToTheIncome) {
    hostSignsIn();
    hostPublishesASlot();
    guestSignsUp();
    guestFindsTheSlotAndPays();
    const double balance = hostsBalance();

    bothEnterAndTheHostStarts();
    expectToSeeAndHearEachOther();
    host.wait(75s);
    expectTheSameClock();
    host.shot("talking");
    guest.shot("talking");

    hostPauses();
    hostStartsTheClock();
    expectToSeeAndHearEachOther();
    EXPECT_FALSE(guest.sees(Paused));
    hostEndsInTheLastMinutes();

    guestEvaluates();
    hostReadsTheEvaluation();
    EXPECT_NEAR(hostsBalance() - balance, 66.5, 0.001);
    expectNoSecretButInTheStore();
}

} // namespace
} // namespace road
