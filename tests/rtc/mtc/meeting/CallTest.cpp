// Two whole members, each in a process of its own, are in a one-to-one call.

#include "peers/cloud/calls/CallServer.h"
#include "rtc/sessions/names/MtcCallNames.h"
#include "tests/rtc/mtc/meeting/Members.h"

#include <regex>

using support::Person;

namespace {

struct Call : support::Members {
    void expectBoth(const char* notification) {
        ann.await(notification);
        bob.await(notification);
    }

    void expectConversation() {
        EXPECT_TRUE(seesAndHears(ann, bob));
        EXPECT_TRUE(seesAndHears(bob, ann));
    }

    const peers::CallServer server{cloud};
    Person& ann = logIn("ann");
    Person& bob = logIn("bob");
};

TEST_F(Call, RingsConnectsIsUpdatedAndEnds) {
    const long long id = server->place("ann", "bob");
    EXPECT_TRUE(ann.await(MtcCallReferInNotification)[MtcCallIsVideoKey].asBool());
    EXPECT_EQ(ann.await(MtcCallAlertedNotification)[MtcCallAlertTypeKey].asInt(), MTC_CALL_ALERT_RING);
    bob.await(MtcCallIncomingNotification);
    server->connect(id);
    expectBoth(MtcCallTalkingNotification);
    expectConversation();

    // As a gateway to telephones offers them.
    server->update(id, {.voiceCodec = "G729", .videoCodec = "H263"});
    server->inform(id, "updated");
    expectBoth(MtcCallAddVideoOkNotification);
    EXPECT_EQ(bob.await(MtcCallInfoReceivedNotification)[MtcCallBodyKey].asString(), "updated");
    expectConversation();

    server->hangUp(id);
    for (Person* person : {&ann, &bob})
        EXPECT_EQ(person->await(MtcCallTermedNotification)[MtcCallStatusCodeKey].asInt(), MTC_CALL_NORMAL);
}

TEST_F(Call, TwoThatCrossBecomeOne) {
    server->cross("ann", "bob");
    bob.await(MtcCallAnsweringNotification);
    expectBoth(MtcCallTalkingNotification);
    expectConversation();
    ASSERT_EQ(server->connected().size(), 1);
    for (Person* person : {&ann, &bob})
        EXPECT_EQ(person->untaken(MtcCallIncomingNotification) + person->untaken(MtcCallTermedNotification), 0);
    EXPECT_EQ(ann.untaken(MtcCallAnsweringNotification), 0);

    // Ann has negotiated with Bob's answer, so this one changes her peer's address.
    server->update(server->connected().front(), {.videoCodec = "VP8"});
    expectBoth(MtcCallAddVideoOkNotification);
    expectConversation();
}

TEST_F(Call, GoesOverReliableUdpWhenBothProfilesHaveThat) {
    for (Person* person : {&ann, &bob}) {
        person->run("logout");
        person->await(MtcDidLogoutNotification);
        const std::string path = person->folder + "/mtc/profiles/" + person->name + "/provision-v1.xml";
        support::writeFile(path, std::regex_replace(support::readFile(path), std::regex("<RUDP>0"), "<RUDP>1"));
        person->run("login " + person->name + " secret");
        person->await(MtcLoginOkNotification);
    }
    server->connect(server->place("ann", "bob", {.reliableUdp = true}));
    expectBoth(MtcCallTalkingNotification);
    expectConversation();
    EXPECT_TRUE(support::eventually(
        [&] { return support::readFile(ann.folder + "/mtc/log/mtc.log").find("ExSendReset") != std::string::npos; }));
}

TEST_F(Call, OneToSomebodyWhoIsNotThereEndsAtOnce) {
    server->place("ann", "cai");
    EXPECT_EQ(ann.await(MtcCallTermedNotification)[MtcCallStatusCodeKey].asInt(), MTC_CALL_USER_OFFLINE);
}

TEST_F(Call, ALogoutEndsItForThePeer) {
    server->connect(server->place("ann", "bob", {.video = false}));
    expectBoth(MtcCallTalkingNotification);
    ann.run("logout");
    EXPECT_EQ(bob.await(MtcCallTermedNotification)[MtcCallStatusCodeKey].asInt(), MTC_CALL_USER_OFFLINE);
    EXPECT_TRUE(server->connected().empty());
}

} // namespace
