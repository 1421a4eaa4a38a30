// Whole members, each in a process of its own, meet on the loopback cloud.

#include "peers/cloud/Cloud.h"
#include "peers/cloud/rooms/RoomService.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "tests/support/Eventually.h"
#include "tests/support/PrintJson.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <gmock/gmock.h>
#include <list>
#include <thread>

using namespace std::chrono_literals;
using namespace testing;
using rtc::Json;

namespace {

std::string uriOf(const std::string& name) {
    return "[username:" + name + "@" + peers::Cloud::Domain + "]";
}

struct Person : peers::MemberProcess {
    Person(const Options& options, support::Sound ownVoice)
        : MemberProcess(options), name(options.name), voice(std::move(ownVoice)) {}

    const std::string name;
    const support::Sound voice;
};

class Meeting : public Test {
protected:
    void TearDown() override {
        for (Person& person : _people)
            EXPECT_TRUE(person.finish()) << person.name;
    }

    Person& logIn(const std::string& name) {
        const std::string home = _folder / std::to_string(_people.size());
        const support::Sound voice = support::speech(8, int(_people.size()));
        support::writeWav(home + ".wav", voice);
        const peers::MemberProcess::Options options{name,
                                                    home,
                                                    cloud.serverAddress().str(),
                                                    home + ".wav",
                                                    {{"member.width", "320"}, {"member.height", "240"}}};
        Person& person = _people.emplace_back(options, voice);
        person.run("login " + name + " secret");
        person.await(MtcLoginOkNotification);
        return person;
    }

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

    /// From now on.
    AssertionResult seesAndHears(Person& person, const Person& other) {
        const std::string file = _folder / "heard.wav";
        person.run("report");
        int64_t recognised = 0;
        support::Sound heard;
        bool hasHeard = false;
        const auto hasBoth = [&] {
            std::this_thread::sleep_for(500ms);
            recognised += person.run("report " + file)["sees"][other.name]["recognised"].asInt();
            qivmme::audio::append(heard, support::readWav(file));
            hasHeard = hasHeard || support::contains(heard, other.voice);
            return hasHeard && recognised >= 5;
        };
        if (support::eventually(hasBoth))
            return AssertionSuccess();
        return AssertionFailure() << person.name << " saw " << recognised << " pictures of " << other.name
                                  << ", and heard " << support::levelDb(heard) << " dB with a likeness of "
                                  << support::likeness(heard, other.voice);
    }

    static void mute(Person& person) { person.run("stop 1"); }

    peers::Cloud cloud;
    int64_t number = 0;
    std::string uri;

private:
    const support::TempDir _folder;
    std::list<Person> _people;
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
