// Whole meetings on the real stack. The other phones are headless members, each with a connection to the room socket.

#include "app/data/Order.h"
#include "app/data/Room.h"
#include "app/data/Schedule.h"
#include "app/data/StackAccount.h"
#include "app/rooms/conference/DeviceManager.h"
#include "app/rooms/conference/VideoView.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/routes/Purchases.h"
#include "peers/cloud/Cloud.h"
#include "peers/main/KnownUsers.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/src/clock/Clock.h"
#include "tests/app/rooms/support/RoomSurroundings.h"
#include "tests/app/rooms/support/SocketPeer.h"
#include "tests/app/tour/Tour.h"
#include "tests/support/TempDir.h"

namespace mirovo {
namespace {

using enum RoomAction;
using peers::sample::Guest;
using peers::sample::Host;
using support::valueOf;

class RoomTour : public Tour {
protected:
    /// Names of views, each with the name on the test camera that it is to show.
    using Cameras = std::vector<std::pair<const char*, const char*>>;

    struct OtherPhone {
        peers::MemberProcess media;
        SocketPeer socket;
    };

    explicit RoomTour(const QString& feature) : Tour(feature) {
        qputenv(Settings::environmentName(Settings::RtcServer), cloud.serverAddress().c_str());
        qputenv(Settings::environmentName(Settings::RtcAppKey), peers::Cloud::AppKey);
    }
    ~RoomTour() override { qunsetenv(Settings::environmentName(Settings::RtcServer)); }

    /// Picks the guest's meeting of five minutes for two.
    void chooseOneToOne() {
        service.addMeetingsDueNow();
        service.actAs(Guest);
        for (const Ref<Order>& order : valueOf(Order::myOrdersWithStatus(0, 1))) {
            const auto rooms = support::await(Room::roomInfo(order->orderId())).values;
            if (!rooms.empty() && rooms[0]->type() == 1 && rooms[0]->timeInfo()->duration() == 5)
                orderId = order->orderId();
        }
    }
    Ref<Room> room() const { return valueOf(Room::roomInfo(orderId)); }

    void signIn(const peers::sample::Account& account) {
        RoomSurroundings::film(account.nickName);
        launchAs(account);
        user.waitUntil([] { return Mtc_GetLoginState() == MtcLoginState::LoggedIn; }, "the stack's login");
        // An old message that the app learns of only in the room could pass for the host's call.
        user.wait(1s);
    }

    void openRoom() {
        const Ref<Schedule> slot = room()->timeInfo();
        enterRoom(*window.visibleViewController(), orderId, slot->scheduleId(), slot->shareTime());
    }
    void enter() {
        openRoom();
        awaitLoading();
    }
    void awaitLoading() {
        user.waitUntil([&] { return !user.isLoading(); }, "the loading to end");
    }
    void awaitText(const QString& text) {
        user.waitUntil([&] { return user.sees(text); }, text);
    }

    /// It joins the room's conference and sends. A host makes the conference first, and must be the app's user for
    /// that.
    std::unique_ptr<OtherPhone> phoneOf(const User& person, const std::string& name) {
        const Ref<Room> meeting = room();
        const std::string id = person.accountId().toStdString();
        const std::string password = meeting->password().toStdString();
        const peers::MemberProcess::Options options{name, folder / id, cloud.serverAddress().str()};
        std::unique_ptr<OtherPhone> phone(new OtherPhone{
            peers::MemberProcess(options), SocketPeer(meeting->timeInfo()->scheduleId(), person.accountId())});
        phone->media.run("login " + id + ' ' + service.realTimePasswords(person.accountId()).front().toStdString());
        phone->media.await(MtcLoginOkNotification);
        if (meeting->live().isEmpty()) {
            phone->media.run("create " + rtc::Json::object({{MtcConfPasswordKey, password}}).print());
            valueOf(meeting->updateLive(
                QString::number(phone->media.await(MtcConfCreateOkNotification)[MtcConfNumberKey].asInt())));
        }
        phone->media.run("meet " + meeting->live().toStdString() + ' ' + password);
        phone->media.await(MtcConfJoinOkNotification);
        return phone;
    }

    bool shows(const char* view, const char* name) {
        const auto stamps = qivmme::FrameStamp::findAll(user.find<VideoView>(view).frame());
        return stamps.size() == 1 && stamps[0].isOf(name);
    }

    /// Waits until each of the views shows the camera of that name, and takes the picture.
    void atRoom(const QString& screen, const QString& picture, const Cameras& cameras) {
        const auto isDrawn = [&] {
            return std::ranges::all_of(cameras, [&](const auto& camera) { return shows(camera.first, camera.second); });
        };
        user.waitUntil(isDrawn, "the video of " + picture);
        at(screen, picture, isDrawn);
    }

    void expectSeenBy(OtherPhone& phone, const char* userId) {
        phone.media.run("report");
        user.waitUntil([&] { return phone.media.run("report")["sees"][userId]["frames"].asInt() > 0; },
                       "our picture to arrive");
    }

    void expectAllOff() {
        awaitLoading();
        EXPECT_EQ(user.screenName(), "IndexVC");
        // The devices go off at once, the stack takes longer.
        support::await(CurrentMeeting::shared().whenLeft());
        EXPECT_FALSE(DeviceManager::sharedInstance().isOpeningAudioInput());
        EXPECT_FALSE(Mdl_VideoCaptureIsStarted(MdlVideoFrontCamera) || Mdl_VideoCaptureIsStarted(MdlVideoBackCamera));
    }

    support::TempDir folder;
    peers::Cloud cloud{{.knownUsers = peers::usersOf(service)}};
    RoomSurroundings surroundings;
    QString orderId = peers::sample::MeetingOrderId;
};

struct GroupHostTour : RoomTour {
    GroupHostTour() : RoomTour("room-host") {}
    void see(const QString& picture) { atRoom("SellerRoomVC", picture, {{"backgroundView", Host.nickName}}); }
};

TEST_F(GroupHostTour, LeadsThroughAMeeting) {
    signIn(Host);
    enter();
    see("alone");
    const Refs<User> guests = room()->buyer();
    const auto guest = phoneOf(*guests[0], Guest.nickName);
    const auto other = phoneOf(*guests[1], "other");
    awaitText(guests[1]->name());
    user.tap("countdownBtn");
    expectSeenBy(*guest, Host.id);
    user.wait(83s);
    EXPECT_TRUE(guest->socket.hears(Duration, 83));

    guest->socket.say(RequestSpeak);
    awaitText("同意");
    see("hand-raised");
    user.tap("同意");
    EXPECT_TRUE(guest->socket.hears(RespondSpeak, 1));
    guest->socket.say(Speaking);
    awaitText("正在发言  ");
    service.misbehave("api/systemPushQueue/unread", peers::Fault::payload({{"count", 99}}));
    ModelCenter::sharedCenter().unreadMessagesSignal.send(99);
    user.wait(1s);
    awaitText("您收到一条消息");
    user.tap("avatarBtns_1");
    user.tap("屏蔽举手");
    user.tap("avatarBtns_0");
    see("guest-menu");
    user.tap("查看视频");
    awaitText("关闭视频");
    atRoom("SellerRoomVC", "guest-video", {{"frontRenderView", Guest.nickName}});
    user.tap("hideVideoBtn");
    EXPECT_TRUE(guest->socket.hears(DisableVideo));
    user.waitUntil([&] { return !user.sees("关闭视频"); }, "the overlay to close");
    user.press(Qt::Key_Escape);
    EXPECT_FALSE(user.sees("您收到一条消息"));
    EXPECT_EQ(user.screenName(), "SellerRoomVC");

    user.tap("countdownBtn");
    awaitLoading();
    user.tap("hostCameraBackFrontBtn");
    user.wait(2s);
    see("paused-back-camera");
    user.tap("countdownBtn");
    expectSeenBy(*guest, Host.id);

    user.back();
    at("IndexVC", "minimised");
    user.wait(1408s);
    user.tap("回到房间");
    user.wait(8s);
    awaitText("  本次交流将在5分钟后结束  ");
    see("last-minutes");
    user.tap("countdownBtn");
    see("confirm-end");
    user.answer("确定");
    EXPECT_TRUE(other->socket.hears(Stop));
    at("SellerRoomVC", "ended");
    user.answer("好的");
    expectAllOff();
    guest->media.await(MtcConfLeavedNotification);
}

struct GroupGuestTour : RoomTour {
    GroupGuestTour() : RoomTour("room-guest") {}
    void see(const QString& picture) {
        atRoom("BuyerRoomVC", picture, {{"backgroundView", Host.nickName}, {"cameraRenderView", Guest.nickName}});
    }
};

TEST_F(GroupGuestTour, LeadsThroughAMeeting) {
    const auto host = phoneOf(*service.actAs(Host), Host.nickName);
    host->media.run("stop 3");
    signIn(Guest);
    user.tap("我的Mirovo");
    user.tap("进入聊天室");
    awaitLoading();
    atRoom("BuyerRoomVC", "waiting", {{"cameraRenderView", Guest.nickName}});

    host->media.run("start 3");
    host->socket.say(Duration, 754);
    awaitText("00:12:34");
    see("listening");
    user.tap("handleBtn");
    awaitText("举手中");
    see("hand-raised");
    host->socket.sayTo(Guest.id, RespondSpeak, 1);
    host->socket.sayTo(Guest.id, EnableVideo);
    awaitText("结束发言");
    expectSeenBy(*host, Guest.id);
    see("speaking");
    user.wait(1s);
    user.tap("handleBtn");
    EXPECT_TRUE(host->socket.hears(EndSpeak));

    user.tap("muteBtn");
    user.tap("modeBtn");
    user.tap("cameraOffBtn");
    at("BuyerRoomVC", "power-saving");
    user.tap("modeBtn");
    user.tap("cameraOnBtn");
    user.tap("投诉");
    see("report");
    user.answer("恶意营销");
    EXPECT_TRUE(user.sees("投诉成功"));
    user.wait(5s);
    user.tap("quitBtn");
    see("confirm-quit");
    user.answer("退出");
    expectAllOff();
}

struct OneToOneHostTour : RoomTour {
    OneToOneHostTour() : RoomTour("room-single-host") {}
};

TEST_F(OneToOneHostTour, LeadsThroughAMeeting) {
    chooseOneToOne();
    signIn(Host);
    enter();
    atRoom("SingleSellerRoomVC", "waiting", {{"cameraRenderView", Host.nickName}});
    const auto guest = phoneOf(*room()->buyer()[0], Guest.nickName);
    user.tap("countdownBtn");
    expectSeenBy(*guest, Host.id);
    user.wait(42s);
    atRoom("SingleSellerRoomVC", "talking", {{"backgroundView", Guest.nickName}, {"cameraRenderView", Host.nickName}});
    user.tap("modeBtn");
    user.wait(259s);
    at("SingleSellerRoomVC", "time-is-up");
    user.answer("好的");
    expectAllOff();
}

struct OneToOneGuestTour : RoomTour {
    OneToOneGuestTour() : RoomTour("room-single-guest") {}
};

TEST_F(OneToOneGuestTour, LeadsThroughAMeeting) {
    chooseOneToOne();
    const auto host = phoneOf(*service.actAs(Host), Host.nickName);
    signIn(Guest);
    enter();
    host->socket.say(Duration, 61);
    expectSeenBy(*host, Guest.id);
    const Cameras cameras{{"backgroundView", Host.nickName}, {"cameraRenderView", Guest.nickName}};
    atRoom("SingleBuyerRoomVC", "talking", cameras);
    host->socket.say(Pause);
    awaitText("交流已暂停，暂停期间不计时");
    atRoom("SingleBuyerRoomVC", "paused", cameras);
    user.back();
    user.tap("退出");
    expectAllOff();
}

struct StackTour : RoomTour {
    StackTour() : RoomTour("room-tools") {}
};

TEST_F(StackTour, FollowsTheAppsAccountAndServesTheTestScreen) {
    signIn(Guest);
    EXPECT_TRUE(cloud.isOnline(Guest.id));
    enter();
    at("BuyerRoomVC", "host-not-there");
    user.answer("好的");
    expectAllOff();

    // The next user follows at once, while the stack is still logging the last one out.
    StackAccount::logout();
    StackAccount::login(Host.id, Host.password);
    user.waitUntil([&] { return cloud.isOnline(Host.id) && !cloud.isOnline(Guest.id); }, "the host's login");
    StackAccount::logout();
    user.waitUntil([&] { return !cloud.isOnline(Host.id); }, "the logout");

    window.present(loadScreen("ConferenceTestVC"));
    at("ConferenceTestVC", "test-screen");
}

TEST_F(StackTour, AnEntryAfterARefusedLoginFailsWithIt) {
    rtc::DrivenClock stackClock(rtc::DrivenClock::Running);
    cloud.misbehave("login1", peers::CloudFault::refuse("account-error"));
    launchAs(Host);
    user.waitUntil([] { return Mtc_GetLoginState() == MtcLoginState::Waiting; }, "the refusal");
    openRoom();
    user.waitUntil([&] { return user.screenName() == "SellerRoomVC"; }, "the room's screen");
    // The stack gives the login up only now.
    stackClock.advance(5s);
    awaitLoading();
    at("SellerRoomVC", "login-refused");
    user.answer("好的");
    expectAllOff();
}

} // namespace
} // namespace mirovo
