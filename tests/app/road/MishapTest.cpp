// Things break in the middle of a meeting, which goes on or can be entered again.

#include "peers/cloud/rooms/RoomService.h"
#include "tests/app/road/TwoPhones.h"

namespace road {
namespace {

class Mishap : public TwoPhones {
protected:
    /// The meeting is in its second minute, so the service has had one report of the served time.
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

    void expectTheMeetingToGoOn() {
        host.wait(1s);
        expectTheSameClock();
        expectToSeeAndHearEachOther();
        hostEndsInTheLastMinutes();
        EXPECT_TRUE(host.quit());
        EXPECT_TRUE(guest.quit());
    }
};

TEST_F(Mishap, AGuestWhoseAppIsKilledEntersAgain) {
    guest.kill();
    guest.start();
    enterAgain(guest);
    expectTheMeetingToGoOn();
}

TEST_F(Mishap, AHostWhoseAppIsKilledGoesOnFromTheLastReport) {
    host.kill();
    host.start();
    enterAgain(host);
    expectTheMeetingToGoOn();
}

TEST_F(Mishap, BothAreToldWhenTheCloudLosesTheConferenceAndMeetInANewOne) {
    farSide.cloud.rooms().close(farSide.service.requests("api/video/create").at(0).form["live"].toLongLong());
    for (Phone* phone : {&host, &guest}) {
        phone->awaitText("网络异常，请重新进入聊天室～");
        phone->answer("好的");
        phone->awaitLoading();
    }
    enterAgain(host);
    enterAgain(guest);
    expectTheMeetingToGoOn();
}

TEST_F(Mishap, ConnectionsDropAndTheServiceRefusesAPause) {
    farSide.cloud.dropConnections();
    const std::vector<std::string> names = farSide.roomSocket.names();
    for (const std::string& name : names)
        farSide.roomSocket.disconnect(name);
    host.waitUntil([&] { return farSide.roomSocket.names().empty(); }, "the connections to end");
    const auto areBothBack = [&] {
        host.wait(1s);
        guest.wait(1s);
        return farSide.roomSocket.names().size() == names.size();
    };
    host.waitUntil(areBothBack, "both to connect again");

    farSide.service.misbehave("api/video/change", peers::Fault::refuse("服务繁忙"));
    host.tap("countdownBtn");
    host.awaitText("操作出错");
    host.answer("好的");
    farSide.service.behave();
    EXPECT_TRUE(host.sees("暂停计时"));
    expectTheMeetingToGoOn();
}

} // namespace
} // namespace road
