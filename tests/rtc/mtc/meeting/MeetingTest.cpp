// Whole members, each in a process of its own, meet on the loopback cloud.

#include "peers/cloud/rooms/RoomService.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "tests/rtc/mtc/meeting/Members.h"
#include "tests/support/PrintJson.h"

#include <gmock/gmock.h>

using namespace testing;
using rtc::Json, support::Person;

namespace {

std::string uriOf(const std::string& name) {
    return "[username:" + name + "@" + peers::Cloud::Domain + "]";
}

class Meeting : public support::Members {
protected:
    Person& host(const std::string& name) {
        Person& person = logIn(name);
        person.run(R"(create {"MtcConfPasswordKey":"tea"})");
        const Json created = person.await(MtcConfCreateOkNotification);
        number = created[MtcConfNumberKey].asInt();
        uri = created[MtcConfUriKey].asString();
        return enter(person);
    }

    Person& enter(Person& person) {
        person.run("meet " + std::to_string(number) + " tea");
        person.await(MtcConfJoinOkNotification);
        return person;
    }

    static void mute(Person& person) { person.run("stop 1"); }

    int64_t number = 0;
    std::string uri;
};

TEST_F(Meeting, ThreeSeeAndHearEachOtherAlsoAfterOneHasEnteredAgain) {
    Person& ann = host("ann");
    Person& bob = enter(logIn("bob"));
    EXPECT_EQ(ann.await(MtcConfJoinedNotification)[MtcConfUserUriKey], uriOf("bob"));
    ASSERT_TRUE(seesAndHears(bob, ann));

    EXPECT_EQ(
        bob.await(MtcConfRenderChangedNotification)[MtcConfPartpVideoStateLstKey].items().at(0)[MtcConfUserUriKey],
        uriOf("ann"));
    EXPECT_TRUE(
        bob.await(MtcConfVolumeChangedNotification)[MtcConfPartpVolumeLstKey].items().at(0)[MtcConfVolumeKey].isInt());

    // One speaks at a time, as two voices at once can't be told apart.
    Person& cai = enter(logIn("cai"));
    mute(ann);
    ASSERT_TRUE(seesAndHears(cai, bob));
    mute(bob);
    ASSERT_TRUE(seesAndHears(ann, cai));

    cai.run("leave");
    cai.run("join " + uri + " tea");
    EXPECT_EQ(cai.await(MtcConfDidLeaveNotification)[MtcConfReasonKey].asInt(), MTC_CONF_REASON_LEFT);
    EXPECT_THAT(cai.await(MtcConfJoinOkNotification)[MtcConfPartpLstKey].items(), SizeIs(3));
    EXPECT_EQ(bob.await(MtcConfLeavedNotification)[MtcConfUserUriKey], uriOf("cai"));
    ASSERT_TRUE(seesAndHears(bob, cai));
    EXPECT_EQ(cai.untaken(MtcConfJoinOkNotification) + cai.untaken(MtcConfDidLeaveNotification), 0);
}

TEST_F(Meeting, GoesOnAfterAChangeOfNetworkAndAnOutage) {
    Person& ann = host("ann");
    Person& bob = enter(logIn("bob"));
    const int logins = cloud.calls("login1") + cloud.calls("login2");
    bob.run("network");
    ASSERT_TRUE(support::eventually([&] { return cloud.calls("login1") + cloud.calls("login2") > logins; }));
    ASSERT_TRUE(seesAndHears(ann, bob));

    cloud.rooms().setOutage(uriOf("bob"), true);
    ann.run(R"(command MtcConfCmdChangeTitle {"MtcConfTitleKey":"Coffee"})");
    ann.await(MtcConfPropertyChangedNotfication);
    cloud.rooms().setOutage(uriOf("bob"), false);
    EXPECT_EQ(bob.await(MtcConfPropertyChangedNotfication)[MtcConfTitleKey], "Coffee");
    ASSERT_TRUE(seesAndHears(bob, ann));
    EXPECT_EQ(bob.untaken(MtcConfDidLeaveNotification) + bob.untaken(MtcLogoutedNotification), 0);
}

TEST_F(Meeting, ALogoutAndASecondDeviceBothTakeAMemberOut) {
    Person& ann = host("ann");
    Person& bob = enter(logIn("bob"));
    bob.run("logout");
    EXPECT_EQ(bob.await(MtcDidLogoutNotification)[MtcCliStatusCodeKey].asInt(), MTC_CLI_LOGGED_OUT);
    EXPECT_EQ(ann.await(MtcConfLeavedNotification)[MtcConfUserUriKey], uriOf("bob"));

    bob.run("login bob secret");
    enter(bob);
    Person& bobsTablet = logIn("bob");
    EXPECT_EQ(bob.await(MtcLogoutedNotification)[MtcCliStatusCodeKey].asInt(), MTC_CLI_ERR_DISCONNECTED);
    EXPECT_EQ(ann.await(MtcConfLeavedNotification)[MtcConfUserUriKey], uriOf("bob"));
    ASSERT_TRUE(seesAndHears(ann, enter(bobsTablet)));
}

TEST_F(Meeting, AnInvitationBringsThePasswordAndIsWithdrawnWhenTheHostLeaves) {
    Person& ann = host("ann");
    Person& bob = logIn("bob");
    ann.run("command MtcConfCmdInviteUsers " + Json::array({uriOf("bob"), uriOf("nobody")}).print());
    EXPECT_EQ(ann.await(MtcConfInviteOkNotification)[MtcConfUserUriKey], uriOf("bob"));
    EXPECT_EQ(ann.await(MtcConfInviteDidFailNotification)[MtcConfReasonKey].asInt(), MTC_CONF_REASON_ACCOUNT);

    const Json invitation = bob.await(MtcConfInviteReceivedNotification);
    EXPECT_EQ(invitation[MtcConfUriKey], uri);
    EXPECT_EQ(invitation[MtcConfPasswordKey], "tea");
    EXPECT_EQ(invitation[MtcConfUserUriKey], uriOf("ann"));
    EXPECT_THAT(invitation[MtcConfPartpLstKey].items(), SizeIs(3));

    ann.run("leave");
    EXPECT_EQ(bob.await(MtcConfCancelReceivedNotification)[MtcConfNumberKey], number);
}

TEST_F(Meeting, TheFifthFindsTheRoomFull) {
    host("ann").run("stop 3");
    for (const char* name : {"bob", "cai", "dan"})
        enter(logIn(name)).run("stop 3");
    Person& eve = logIn("eve");
    eve.run("join " + uri + " tea");
    EXPECT_EQ(eve.await(MtcConfJoinDidFailNotification)[MtcConfReasonKey].asInt(), MTC_CONF_REASON_FULL);
}

} // namespace
