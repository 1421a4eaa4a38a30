// Somebody enters a meeting before the cloud has answered the stack's login.

#include "tests/app/road/RunningMeeting.h"

namespace road {
namespace {

TEST_F(TwoPhones, AGuestBeforeTheHostIsToldSoWithoutWaitingForTheLoginAndCalledLater) {
    hostSignsIn();
    hostPublishesASlot();
    guestSignsUp();
    guestFindsTheSlotAndPays();
    guest.kill();
    farSide.cloud.misbehave("login1", peers::CloudFault::hold());
    const int logins = farSide.cloud.calls("login1");
    guest.start();
    guest.waitUntil([&] { return farSide.cloud.calls("login1") > logins; }, "a try to log in");
    enterTheRoom(guest);
    // A guest who takes that by the word doesn't tap, and is called all the same.
    guest.awaitText("稍等一下，Tavren正在路上～");
    farSide.cloud.behave();
    EXPECT_GT(farSide.cloud.release(), 0) << "it had ended before";
    bothEnterAndTheHostStarts();
    expectToSeeAndHearEachOther();
}

class LateLogin : public RunningMeeting, public testing::WithParamInterface<std::string> {
protected:
    Phone& late = GetParam() == "host" ? host : guest;
};

TEST_P(LateLogin, HoldsUpAnEntryAndTheOtherStaysInTheMeeting) {
    farSide.cloud.misbehave("login1", peers::CloudFault::delay(3s));
    late.kill();
    late.start();
    enterAgain(late);
    EXPECT_EQ(farSide.service.requests("api/video/create").size(), 1U) << "the host has left the guest behind";
    expectTheMeetingToGoOn();
}

TEST_P(LateLogin, IsWaitedForAlsoWhenTheCloudHasForgottenTheOneBefore) {
    late.kill();
    late.start();
    late.awaitOnline();
    farSide.cloud.misbehave("login1", peers::CloudFault::delay(3s));
    farSide.cloud.expireTokens();
    farSide.cloud.dropConnections();
    enterAgain(late);
    EXPECT_EQ(farSide.service.requests("api/video/create").size(), 1U) << "the host has left the guest behind";
    expectTheMeetingToGoOn();
}

INSTANTIATE_TEST_SUITE_P(OnePhone, LateLogin, testing::Values("host", "guest"),
                         [](const auto& test) { return test.param; });

} // namespace
} // namespace road
