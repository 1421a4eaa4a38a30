#pragma once

#include "tests/app/road/TwoPhones.h"

namespace road {

/// A meeting in its second minute, so the service has had one report of the served time.
class RunningMeeting : public TwoPhones {
protected:
    static constexpr auto ConferenceLost = "网络异常，请重新进入聊天室～";

    void SetUp() override {
        hostSignsIn();
        hostPublishesASlot();
        guestSignsUp();
        guestFindsTheSlotAndPays();
        bothEnterAndTheHostStarts();
        expectToSeeAndHearEachOther();
        host.wait(75s);
        expectTheSameClock();
    }

    /// The clock goes on from that report; the seconds that the screens take to move are counted.
    static void enterAgain(Phone& phone) {
        enterTheRoom(phone);
        phone.waitUntil([&] { return phone.text("timeLabel").starts_with("00:01:0"); }, "the reported time");
    }

    static void acknowledge(Phone& phone, const std::string& alert) {
        phone.awaitText(alert);
        phone.answer("好的");
        phone.awaitLoading();
    }

    /// The guest's clock moves too, for a room socket that waits to connect again.
    void awaitTheHostsTicks() {
        const auto isFollowed = [&] {
            const std::string before = guest.text("timeLabel");
            host.wait(1s);
            guest.wait(1s);
            return guest.text("timeLabel") != before;
        };
        guest.waitUntil(isFollowed, "the host's clock");
    }

    void expectTheMeetingToGoOn() {
        host.wait(1s);
        expectTheSameClock();
        expectToSeeAndHearEachOther();
        hostEndsInTheLastMinutes();
        EXPECT_TRUE(host.quit());
        EXPECT_TRUE(guest.quit());
    }
};

} // namespace road
