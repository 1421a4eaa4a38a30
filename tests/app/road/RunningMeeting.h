#pragma once

#include "tests/app/road/TwoPhones.h"

namespace road {

/// A meeting in its second minute, so the service has had one report of the served time.
class RunningMeeting : public TwoPhones {
protected:
    static constexpr auto ConferenceLost = "网络异常，请重新进入聊天室～";
    static constexpr auto CannotEnter = "网络不稳定，请稍后再试～";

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

    void enterAgain(Phone& phone) {
        enterTheRoom(phone);
        awaitTheServedTime(phone);
    }

    /// The host's clock goes on from that report, and a guest is told where it stands. The seconds that the screens
    /// take to move are counted.
    void awaitTheServedTime(Phone& phone) {
        const char* const time = &phone == &host ? "00:01:0" : "00:01:";
        phone.waitUntil([&] { return phone.text("timeLabel").starts_with(time); }, "the served time");
    }

    static void acknowledge(Phone& phone, const std::string& alert) {
        phone.awaitText(alert);
        phone.answer("好的");
        phone.awaitLoading();
    }

    static void awaitTheOthersLeaving(Phone& phone) {
        phone.waitUntil([&] { return phone.reads("退出聊天室"); }, "the notice of the other's leaving");
    }

    /// Once the host has recorded a new conference. Both clocks move, since the host's word of it may never come.
    void guestFollowsIntoTheNewConference() {
        constexpr auto Moved = "Tavren网络不稳定，请重新进入聊天室～";
        const auto isTold = [&] {
            host.wait(2s);
            guest.wait(2s);
            return guest.sees(Moved);
        };
        guest.waitUntil(isTold, Moved);
        acknowledge(guest, Moved);
        enterTheRoom(guest);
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
