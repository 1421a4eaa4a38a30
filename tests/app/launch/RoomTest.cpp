#include "app/data/Room.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/meeting/MeetingEnds.h"
#include "app/shell/routes/Purchases.h"
#include "app/shell/social/SocialService.h"
#include "tests/app/launch/AppTest.h"

namespace mirovo {

namespace {

using Role = RoomService::Role;

class MinimisedRoom : public AppTest {
protected:
    ~MinimisedRoom() override {
        current.leave();
        meeting->left.send();
    }

    void minimise(Role role, int type = 2) {
        const auto room = std::make_shared<Room>();
        room->title = "从零开始做一款被人喜欢的产品，以及一路上的那些坑";
        room->type = type;
        room->user = std::make_shared<User>();
        room->user()->name = Host.nickName;
        current.enter({"101", "1001", "302", room}, role, meeting);
        current.minimise();
    }

    CurrentMeeting& current = CurrentMeeting::shared();
    std::shared_ptr<FakeRoomService> meeting = std::make_shared<FakeRoomService>();
};

TEST_F(MinimisedRoom, ItsBarLiesAboveTheTabsAtAnySizeAndHidesNothing) {
    launch(Guest);
    minimise(Role::Buyer);
    shot("room-bar");
    window.resize(400, 700);
    EXPECT_EQ(user.find("回到房间").parentWidget()->geometry(), QRect(0, 700 - 49 - 55, 400, 55));

    const auto pageEnd = [this] {
        user.settle();
        const View& page = window.visibleViewController()->view();
        return page.mapTo(&window, QPoint(0, page.height())).y();
    };
    EXPECT_EQ(pageEnd(), 700 - 49 - 55);
    user.tap("我的");
    EXPECT_EQ(pageEnd(), 700 - 49 - 55);
    user.tap("设置");
    EXPECT_EQ(pageEnd(), 700 - 49 - 55) << "under a page without tabs";
    shot("room-bar-without-tabs");
    center.needLoginSignal.send(window.visibleViewController().get());
    EXPECT_FALSE(user.sees("回到房间"));
    EXPECT_EQ(pageEnd(), 700) << "a presented screen";
    user.tap("关闭");
    EXPECT_TRUE(user.sees("回到房间"));
    user.tap("退出");
    EXPECT_EQ(pageEnd(), 700);

    minimise(Role::Buyer);
    center.needLoginSignal.send(window.visibleViewController().get());
    user.settle();
    current.leave();
    user.tap("关闭");
    EXPECT_EQ(pageEnd(), 700) << "the meeting ended under a presented screen";
}

TEST_F(MinimisedRoom, AListAboveItsBarIsWhereItWasAfterTheRoomOrADialog) {
    launch(Guest);
    minimise(Role::Buyer);
    auto* list = new ScrollView;
    (new View(list))->setMinimumHeight(2 * window.height());
    pinToEdges(*list, window.visibleViewController()->view());
    user.scrollToEnd();
    const double offset = list->contentOffset();

    center.needLoginSignal.send(window.visibleViewController().get());
    user.tap("关闭");
    EXPECT_EQ(list->contentOffset(), offset);
    user.tap("回到房间");
    minimise(Role::Buyer);
    user.tap("关闭");
    EXPECT_EQ(list->contentOffset(), offset);
}

TEST_F(MinimisedRoom, ItsBarShowsTheWordOfItsOwnMeetingWholeOnANarrowPhone) {
    launch(Guest);
    minimise(Role::Buyer);
    meeting->status = "音视频已开";
    shot("room-bar-on-air");
    window.resize(320, 568);
    const auto& word = user.find<Label>("音视频已开");
    EXPECT_GE(word.width(), word.sizeHint().width());
    user.tap("退出");
    meeting->status = "";
    minimise(Role::Buyer);
    EXPECT_FALSE(user.sees("音视频已开"));
}

TEST_F(MinimisedRoom, TheShareSheetLiesOverItsBar) {
    launch(Guest);
    minimise(Role::Buyer);
    SocialService::shareWithlink("https://example.org", "Mirovo", center.loginUser());
    user.settle();
    user.tap("复制链接");
    user.answer("好的");
}

TEST_F(MinimisedRoom, ComesBackOnTheScreenOfItsRoleAndKind) {
    launch(Host);
    for (const auto& [role, type, screen] : {std::tuple{Role::Seller, 1, "SingleSellerRoomVC"},
                                             {Role::Seller, 2, "SellerRoomVC"},
                                             {Role::Buyer, 1, "SingleBuyerRoomVC"},
                                             {Role::Buyer, 2, "BuyerRoomVC"}}) {
        minimise(role, type);
        user.tap("回到房间");
        EXPECT_EQ(user.screenName(), screen);
        EXPECT_FALSE(user.sees("回到房间"));
        EXPECT_FALSE(center.currentRoom());
        user.tap("关闭");
    }
    minimise(Role::Buyer);
    const Ref<Room> room = center.currentRoom();
    user.tap("回到房间");
    const auto inputs = handed<route::BuyerRoom>();
    EXPECT_EQ(std::tie(inputs.sellerId, inputs.orderId, inputs.scheduleId, inputs.currentRoom),
              std::tuple("101", "1001", "302", room));
    EXPECT_EQ(meeting->exitCount, 0);
}

TEST_F(MinimisedRoom, IsLeftFromTheBar) {
    launch(Guest);
    minimise(Role::Buyer);
    user.tap("退出");
    EXPECT_FALSE(user.sees("回到房间"));
    EXPECT_FALSE(center.currentRoom());
    EXPECT_TRUE(center.currentOrderId().isNull());
    EXPECT_TRUE(current.currentService(Role::Buyer));
    meeting->left.send();
    EXPECT_FALSE(current.currentService(Role::Buyer));
}

TEST_F(MinimisedRoom, IsLeftBeforeTheStacksLoginEndsAndOutlivesOneThatExpires) {
    struct Case {
        const char* event;
        std::function<void()> happens;
        bool isLeft;
        QStringList stackCalls;
    };
    const auto expire = [this](const QString& answer) {
        center.tokenInvalidSignal.send();
        user.answer(answer);
    };
    const Case cases[] = {
        {"the login expires, and the user stays a visitor", [&] { expire("取消"); }, false, {}},
        {"the login expires, and the user goes to sign in", [&] { expire("登录"); }, false, {}},
        {"the same account signs in again", [&] { expire("登录"), service.signIn(Host); }, false, {"client.login 101"}},
        {"another account signs in",
         [&] { expire("登录"), service.signIn(Guest); },
         true,
         {"client.logout", "client.login 102"}},
        {"another account signs in, and its profile doesn't come",
         [&] {
             expire("登录");
             service.misbehave(
                 "api/user/login",
                 Fault::payload({{"user_id", Guest.id}, {"auth_token", service.issueToken(Guest)}}).once());
             support::valueOf(User::loginWithUsername(Guest.telephone, Guest.password, {}));
         },
         true,
         {"client.logout"}},
        {"the password is changed", [&] { center.loginUser()->logout().start(); }, true, {"client.logout"}},
        {"the user logs out",
         [&] {
             user.tap("我的");
             user.tap("设置");
             user.tap("退出登录");
             user.answer("是的");
         },
         true,
         {"client.logout"}},
    };
    launch(Host);
    for (const auto& [event, happens, isLeft, stackCalls] : cases) {
        SCOPED_TRACE(event);
        service.signIn(Host);
        setUnread(3);
        center.loginSignal.send(true);
        EXPECT_EQ(badge(), "3");
        minimise(Role::Seller);
        platform.calls.clear();
        meeting->exitCount = 0;

        happens();
        user.settle();
        EXPECT_EQ(meeting->exitCount, int(isLeft));
        EXPECT_TRUE(!isLeft || platform.calls.isEmpty()) << "the others would not hear of it";
        meeting->left.send();
        EXPECT_EQ(platform.calls, stackCalls);
        EXPECT_EQ(badge().isEmpty(), !center.loginUser());
        if (window.presentedViewController())
            user.tap("关闭");
        EXPECT_EQ(user.sees("回到房间"), !isLeft);
    }
}

// The request is made only after the meeting before has been left.
TEST_F(MinimisedRoom, AWayIntoTheNextEndsWithTheLoginThatTookIt) {
    launch(Guest);
    for (const auto& signInAnew :
         {std::function([&] { service.signIn(Host); }), {[&] { center.setLoginUser(nullptr); }}}) {
        service.signIn(Guest);
        minimise(Role::Buyer);
        current.leave();
        service.clearRequests();
        enterRoom(*window.visibleViewController(), peers::sample::MeetingOrderId, peers::sample::MeetingSlotId, {});
        signInAnew();
        meeting->left.send();
        user.settle();
        EXPECT_THAT(service.requests("api/video/room"), IsEmpty());
        EXPECT_FALSE(window.presentedViewController());
        EXPECT_FALSE(user.question());
    }
}

TEST_F(MinimisedRoom, AnEndThatIsNotRecordedYetIsSentAgainBeforeTheLogoutWhichWaitsForNoSilentService) {
    constexpr auto ClosePath = "api/video/close";
    launch(Host);
    const Ref<Room> room = support::valueOf(Room::roomInfo(peers::sample::MeetingOrderId));
    for (const bool isSilent : {false, true}) {
        SCOPED_TRACE(isSilent);
        service.signIn(Host);
        service.misbehave(ClosePath, Fault::cut());
        MeetingEnds::shared().record(room);
        user.settle();
        service.clearRequests();
        service.misbehave(ClosePath, isSilent ? Fault::hold() : Fault::delay(100ms));
        user.setWaitsForNetwork(!isSilent);
        user.tap("我的");
        user.tap("设置");
        user.tap("退出登录");
        user.answer("是的");
        EXPECT_EQ(service.requests("api/user/logout").empty(), isSilent);
        user.wait(5s);
        ASSERT_TRUE(support::runUntil([&] { return !center.loginUser(); }));
        QStringList paths;
        for (const peers::Request& request : service.requests())
            paths << request.path;
        EXPECT_LT(paths.indexOf(ClosePath), paths.indexOf("api/user/logout"));
        EXPECT_EQ(paths.count(ClosePath), 1);
        service.behave();
        user.setWaitsForNetwork(true);
    }
    MeetingEnds::shared().withdraw(peers::sample::MeetingSlotId);
}

TEST_F(MinimisedRoom, OnlyTheLastOfSeveralAccountsFollowsOnTheStack) {
    Subject<> stackEnded;
    platform.client.loggingOut = stackEnded.first();
    launch(Host);
    minimise(Role::Seller);
    service.signIn(Newcomer);
    meeting->left.send();
    service.signIn(Guest);
    EXPECT_THAT(platform.calls, ElementsAre("client.logout"));
    stackEnded.send();
    EXPECT_THAT(platform.calls, ElementsAre("client.logout", "client.login 102"));
    EXPECT_EQ(meeting->exitCount, 1);
}

} // namespace

} // namespace mirovo
