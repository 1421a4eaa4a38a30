// Clients against the room server.
#include "rtc/src/client/base/RoomLog.h"
#include "tests/rtc/client/support/SimulatedMeeting.h"

#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using namespace testing;
using support::SimulatedMeeting;
using support::TestClient;

TEST(Signalling, MembersSeeEachOtherComeChangeAndGo) {
    SimulatedMeeting meeting({.title = "周会 \"1\""});
    TestClient& ann = meeting.join("ann");
    TestClient& bob = meeting.add("bob");
    bob.Join("r", "", "B\"ob", 7);
    meeting.settle();
    const std::string bobJoined = R"("bob":{"VyxActorNick":"B\"ob","VyxActorRoles":7,"VyxActorStates":2})";
    EXPECT_THAT(
        bob.takeEvents(),
        ElementsAre(R"(reply {"VyxEvent":2,"VyxRoomId":"r","VyxRoom":{"VyxRoomMode":0,"VyxRoomTitle":"周会 \"1\"",)"
                    R"("VyxRoomPassword":"","VyxRoomScreen":"","VyxRoomData":""},"VyxActor":{"ann":)"
                    R"({"VyxActorNick":"ann","VyxActorRoles":7,"VyxActorStates":2},)" +
                    bobJoined + "}}"));
    EXPECT_THAT(ann.takeEvents(), ElementsAre(R"({"VyxEvent":4,"VyxRoomId":"r","VyxActor":{)" + bobJoined + "}}"));

    ann.SetActors("r", true, VyxActorIds{"ann"}, R"(VyxActorStates:"12",VyxActorStatesMask:"8",)");
    meeting.settle();
    const auto changed =
        EndsWith(R"("VyxActor":{"bob":{"VyxActorNick":"B\"ob","VyxActorRoles":7,"VyxActorStates":10}}})");
    EXPECT_THAT(ann.takeEvents(), ElementsAre(R"(reply {"VyxEvent":6,"VyxRoomId":"r"})", changed));
    EXPECT_THAT(bob.takeEvents(), ElementsAre(changed));
    EXPECT_FALSE(bob.streams.audio("bob"));

    bob.Chat("r", "line\none", false, VyxActorIds{"ann"});
    bob.Leave("r");
    meeting.settle();
    EXPECT_THAT(bob.takeEvents(), ElementsAre(R"(reply {"VyxEvent":3,"VyxRoomId":"r"})"));
    EXPECT_THAT(ann.takeEvents(), ElementsAre(R"({"VyxEvent":7,"VyxRoomId":"r","VyxChat":{"bob":"line\none"}})",
                                              R"({"VyxEvent":5,"VyxRoomId":"r","VyxActor":{"bob":0}})"));
    EXPECT_EQ(ann.streams.openCount() + bob.streams.openCount(), 0);
}

TEST(Signalling, OthersTurnOurMediaOffButOnlyOnWhatOurOwnCallerHasAskedFor) {
    SimulatedMeeting meeting;
    TestClient& ann = meeting.join("ann");
    TestClient& bob = meeting.join("bob");
    const struct {
        TestClient& by;
        bool inverse;
        std::optional<VyxActorIds> ids;
        const char* attributes;
        bool sound;
        bool picture;
    } changes[] = {
        {bob, false, {{"ann"}}, "VyxActorStates:12,VyxActorStatesMask:12", false, false},
        {ann, false, {}, R"(VyxActorStates:"12",VyxActorStatesMask:"8")", true, false},
        {bob, false, {{"ann"}}, "VyxActorStates:0", false, false},
        {bob, true, {{"bob"}}, "VyxActorStates:12", true, false},
        {ann, true, {{"ann"}}, "VyxActorStates:12", true, false},
        {ann, true, {{"bob"}}, "VyxActorStates:4,VyxActorStatesMask:4", true, true},
        {ann, false, {{"bob"}}, "VyxActorStates:0", true, true},
        {ann, false, {}, "VyxActorNick:Ann,VyxActorStatesMask:12", true, true},
        {ann, false, {}, "VyxActorStates:4", false, true},
        {bob, false, {{"ann"}}, "VyxActorStates:12", false, true},
    };
    for (const auto& [by, inverse, ids, attributes, sound, picture] : changes) {
        by.SetActors("r", inverse, ids, attributes);
        meeting.settle();
        EXPECT_EQ(ann.streams.audio("ann") != nullptr, sound) << by.id << " " << attributes;
        EXPECT_EQ(ann.streams.video("ann") != nullptr, picture) << by.id << " " << attributes;
    }
}

TEST(Signalling, TheServerChecksRoomPasswordAndCapacity) {
    SimulatedMeeting meeting({.password = "secret", .capacity = 1});
    const auto outcome = [&](const std::string& id, const std::string& roomId, const std::string& password) {
        TestClient& client = meeting.add(id);
        client.Join(roomId, password, id, 7);
        meeting.settle();
        return client.takeEvents().at(0);
    };
    EXPECT_THAT(outcome("a", "elsewhere", "secret"), HasSubstr(R"("VyxError":-3,)"));
    EXPECT_THAT(outcome("b", "r", "guess"), HasSubstr(R"("VyxError":-6,)"));
    EXPECT_THAT(outcome("c", "r", "secret"), HasSubstr(R"("VyxEvent":2,)"));
    EXPECT_THAT(outcome("d", "r", "secret"), HasSubstr(R"("VyxError":-13,)"));
    meeting.server.setFaults("e", {.refusal = "mediaversion"});
    EXPECT_THAT(outcome("e", "r", "secret"), HasSubstr(R"("VyxError":-10,)"));
    EXPECT_THAT(meeting.server.members("r"), ElementsAre("c"));
}

TEST(Signalling, NobodyJoinsUnderAnothersIdOrChangesARoomFromOutside) {
    SimulatedMeeting meeting;
    meeting.join("ann");
    meeting.server.receiveText("eve", "r", R"({"req":"join","ver":1,"media":{"mdver":"0.4"},"actor":{"ann":{}}})");
    meeting.server.receiveText("eve", "r", R"({"req":"kick","inverse":"t"})");
    const std::vector<peers::RoomDelivery> replies = meeting.server.takeDeliveries();
    EXPECT_EQ(replies.size(), 2);
    for (const peers::RoomDelivery& delivery : replies)
        EXPECT_THAT(std::string(rtc::asText(delivery.data)), HasSubstr(R"("reason":"permission")"));
    EXPECT_THAT(meeting.server.members("r"), ElementsAre("ann"));
}

TEST(Signalling, ACreatedRoomTakesTheServersIdAndKeepsItsSecretsOutOfTheLog) {
    SimulatedMeeting meeting;
    vyx::openLog(meeting.runtime.folder / "log");
    vyx::setLogMask(0xFFFF, false);
    TestClient& ann = meeting.add("ann");
    ann.Create("Title", "sesame", "Ann", 0, "");
    meeting.settle();
    EXPECT_THAT(ann.takeEvents(), ElementsAre(StartsWith(R"(reply {"VyxEvent":2,"VyxRoomId":"room-1",)")));
    ann.SetRoom("room-1", R"(VyxRoomPassword:"sesame2")");
    meeting.settle();
    EXPECT_THAT(ann.takeEvents().at(1), HasSubstr(R"("VyxRoomTitle":"Title","VyxRoomPassword":"sesame2")"));

    ann.Leave("room-1");
    meeting.settle();
    ann.Join("room-1", "sesame2", "", 1);
    meeting.settle();
    EXPECT_THAT(ann.takeEvents().at(1), HasSubstr("room does not exist"));
    vyx::closeLog();
    EXPECT_THAT(support::readFile(meeting.runtime.folder / "log"),
                AllOf(HasSubstr(R"("psswrd":***)"), Not(HasSubstr("sesame")), Not(ContainsRegex("[a-z]{30}"))));
}

TEST(Signalling, MembersAreKickedTimeOutAndAreToldWhenItIsOver) {
    SimulatedMeeting meeting;
    TestClient& ann = meeting.join("ann");
    TestClient& bob = meeting.join("bob");
    TestClient& cid = meeting.join("cid");
    ann.Kick("r", false, {"bob"});
    meeting.settle();
    EXPECT_THAT(ann.takeEvents(), ElementsAre(R"(reply {"VyxEvent":5,"VyxRoomId":"r"})", EndsWith(R"({"bob":-7}})")));
    EXPECT_THAT(bob.takeEvents(), ElementsAre(StartsWith(R"({"VyxError":-7,"VyxErrorEvt":3,)")));

    cid.takeEvents();
    meeting.server.setFaults("cid", {.silent = true});
    meeting.run(61s);
    EXPECT_THAT(cid.takeEvents(), ElementsAre(StartsWith(R"({"VyxError":-2,"VyxErrorEvt":0,)")));
    EXPECT_THAT(ann.takeEvents(), ElementsAre(EndsWith(R"({"cid":-5}})")));

    meeting.server.closeRoom("r");
    meeting.settle();
    EXPECT_THAT(ann.takeEvents(), ElementsAre(StartsWith(R"({"VyxError":-14,"VyxErrorEvt":3,)")));
}

TEST(Signalling, TheHeartbeatKeepsALoneMemberOfAPerActorRoom) {
    SimulatedMeeting meeting({.mode = 4});
    TestClient& ann = meeting.join("ann");
    meeting.run(70s);
    EXPECT_THAT(ann.takeEvents(), IsEmpty());
    EXPECT_THAT(meeting.server.members("r"), ElementsAre("ann"));
}

} // namespace
