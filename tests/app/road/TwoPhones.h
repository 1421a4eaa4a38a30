#pragma once

#include "tests/app/road/Phone.h"

#include <QDateTime>
#include <gtest/gtest.h>

namespace road {

using namespace std::chrono_literals;

/// A host's and a guest's phone at their first start, and the steps that lead the two into a paid meeting and out.
class TwoPhones : public testing::Test {
protected:
    static constexpr auto Paused = "交流已暂停，暂停期间不计时";
    static constexpr auto Ended = "交流已结束，感谢您的参与";
    static constexpr auto GuestIsMissing = "对方不在聊天室，或网络不稳定";
    static constexpr auto GuestName = "周可可";
    static constexpr auto Topic = "转行做产品经理，先想清楚这三件事";

    void hostSignsIn();
    void hostPublishesASlot() { publishASlot(host, Topic); }
    void guestSignsUp();
    /// The host hears of it.
    void guestFindsTheSlotAndPays() { guestFindsTheSlotAndPays(host, "林知", Topic); }
    /// Ten minutes for one guest.
    void publishASlot(Phone& seller, const std::string& topic);
    /// To the payment of the first slot of a host whose name begins like that.
    void guestFindsTheSlot(const std::string& name, const std::string& topic);
    void guestFindsTheSlotAndPays(Phone& seller, const std::string& name, const std::string& topic);
    static void enterTheRoom(Phone& phone) { phone.enterTheRoom(); }
    void expectToSeeAndHearEachOther();
    void expectTheSameClock();
    /// The guest learns from the first tick that the clock runs.
    void hostStartsTheClock() { startTheClock(host); }
    static void startTheClock(Phone& seller);
    /// The guest follows the host's call, whether or not they have come too early before.
    void bothEnterAndTheHostStarts();
    void hostEndsInTheLastMinutes();
    double hostsBalance();

    /// Just before the sample meeting, which is five minutes away, so that it comes first in the host's list.
    const QDateTime slotStart = QDateTime::currentDateTime().addSecs(5 * 60 - 1);
    FarSide farSide;
    Phone host{farSide, "host", 0};
    Phone guest{farSide, "guest", 1};
};

} // namespace road
