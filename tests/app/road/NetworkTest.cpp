// One phone's network fails in the middle of a meeting. The stack's and TCP's time-outs pass in real time.

#include "tests/app/road/RunningMeeting.h"

#include <gmock/gmock.h>

namespace road {
namespace {

using testing::AnyOf;
using testing::StartsWith;

using Network = RunningMeeting;

TEST_F(Network, BothPhonesGetANewAddressAndTheMeetingGoesOn) {
    for (Phone* phone : {&host, &guest}) {
        phone->link().changeAddress();
        phone->tellOfNewNetwork();
    }
    expectToSeeAndHearEachOther();

    // The room sockets have to find out for themselves, and then wait a second on the apps' clocks.
    const std::string frozen = guest.text("timeLabel");
    const auto ticksArrive = [&] {
        host.wait(1s);
        guest.wait(1s);
        return guest.text("timeLabel") != frozen;
    };
    guest.waitUntil(ticksArrive, "the host's clock");
    expectTheMeetingToGoOn();
}

class Outage : public RunningMeeting, public testing::WithParamInterface<std::string> {
protected:
    /// The stack may not have found its way back yet.
    static void enterUntilItWorks(Phone& phone) {
        const auto getsIn = [&] {
            enterTheRoom(phone);
            if (!phone.sees(CannotEnter))
                return true;
            acknowledge(phone, CannotEnter);
            return false;
        };
        phone.waitUntil(getsIn, "an entry that works");
    }

    Phone& offline = GetParam() == "host" ? host : guest;
    Phone& other = GetParam() == "host" ? guest : host;
};

TEST_P(Outage, OfAMinuteIsToldToBothAndTheyMeetAgain) {
    offline.setWaitsForNetwork(false);
    offline.link().setCut(true);
    host.wait(1min);
    guest.wait(1min);
    offline.awaitText(ConferenceLost);
    offline.shot("outage-own");
    acknowledge(offline, ConferenceLost);
    // The room waits a minute for a silent member.
    awaitTheOthersLeaving(other);
    other.shot("outage-other");

    offline.link().setCut(false);
    offline.setWaitsForNetwork(true);
    enterUntilItWorks(offline);
    // The report that was made during the outage may still have got through.
    EXPECT_THAT(offline.text("timeLabel"), AnyOf(StartsWith("00:01:0"), StartsWith("00:02:")));
    if (farSide.service.requests("api/video/create").size() > 1)
        guestFollowsIntoTheNewConference();
    expectTheMeetingToGoOn();
}

INSTANTIATE_TEST_SUITE_P(OnePhone, Outage, testing::Values("host", "guest"),
                         [](const auto& test) { return test.param; });

} // namespace
} // namespace road
