// One phone's network fails in the middle of a meeting. The stack's and TCP's time-outs pass in real time.

#include "tests/app/road/RunningMeeting.h"

#include <gmock/gmock.h>
#include <thread>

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
    awaitTheHostsTicks();
    expectTheMeetingToGoOn();
}

class Outage : public RunningMeeting, public testing::WithParamInterface<std::string> {
protected:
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
    other.waitUntil([&] { return other.reads("退出聊天室"); }, "the notice of the other's leaving");
    other.shot("outage-other");

    offline.link().setCut(false);
    offline.setWaitsForNetwork(true);
    enterTheRoom(offline);
    // The report that was made during the outage may still have got through.
    EXPECT_THAT(offline.text("timeLabel"), AnyOf(StartsWith("00:01:0"), StartsWith("00:02:")));
    expectTheMeetingToGoOn();
}

INSTANTIATE_TEST_SUITE_P(OnePhone, Outage, testing::Values("host", "guest"),
                         [](const auto& test) { return test.param; });

// EXP
struct Exp : RunningMeeting {
    void watch(int seconds) {
        for (int i = 0; i < seconds; i += 2) {
            std::this_thread::sleep_for(2s);
            host.wait(2s);
            guest.wait(2s);
            std::cerr << i << " host lost " << host.sees(ConferenceLost) << " " << host.text("timeLabel")
                      << " guest lost " << guest.sees(ConferenceLost) << " " << guest.text("timeLabel") << "\n";
        }
    }
    void TearDown() override {
        if (const char* d = getenv("KEEP"))
            for (auto [p, n] : {std::pair(&host, "host"), {&guest, "guest"}})
                std::filesystem::copy_file(p->home() / "console.log", std::string(d) + "-" + n + ".log",
                                           std::filesystem::copy_options::overwrite_existing);
    }
};
TEST_F(Exp, Token) {
    farSide.cloud.expireTokens();
    farSide.cloud.dropConnections();
    watch(44);
    expectTheMeetingToGoOn();
}
TEST_F(Exp, Untold) {
    guest.link().changeAddress();
    watch(44);
    expectTheMeetingToGoOn();
}
TEST_F(Exp, Short) {
    for (auto* p : {&host, &guest})
        p->link().setCut(true);
    std::this_thread::sleep_for(std::chrono::seconds(atoi(getenv("OUT"))));
    for (auto* p : {&host, &guest})
        p->link().setCut(false);
    const auto t = std::chrono::steady_clock::now();
    expectToSeeAndHearEachOther();
    std::cerr << "media after " << (std::chrono::steady_clock::now() - t) / 1ms << "\n";
    awaitTheHostsTicks();
    std::cerr << "ticks after " << (std::chrono::steady_clock::now() - t) / 1ms << "\n";
    watch(30);
    host.tap("countdownBtn");
    guest.awaitText(Paused);
    host.awaitNothingOf(guest);
    hostStartsTheClock();
    expectTheMeetingToGoOn();
}
// END

} // namespace
} // namespace road
