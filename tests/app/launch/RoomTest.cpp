#include "app/data/Room.h"
#include "tests/app/launch/AppTest.h"

namespace mirovo {

namespace {

using Role = RoomService::Role;

class MinimisedRoom : public AppTest {
protected:
    ~MinimisedRoom() override {
        center.conferenceProgressSignal.send(ConferenceProgress::Leave);
        meeting->left.send();
        for (const Role role : {Role::Seller, Role::Buyer})
            RoomService::setCurrentService(role, nullptr);
    }

    void minimise(Role role, int type = 2) {
        const auto room = std::make_shared<Room>();
        room->title = "从零开始做一款被人喜欢的产品，以及一路上的那些坑";
        room->type = type;
        room->user = std::make_shared<User>();
        room->user()->name = Host.nickName;
        center.currentRoom = room;
        center.currentSellerId = role == Role::Seller ? center.loginUser()->userId() : "999";
        center.currentOrderId = "1001";
        center.currentScheduleId = "302";
        RoomService::setCurrentService(role, meeting);
        center.conferenceProgressSignal.send(ConferenceProgress::Minimised);
    }

    void signIn(const peers::sample::Account& account) {
        support::valueOf(User::loginWithUsername(account.telephone, account.password, {}));
    }

    std::shared_ptr<FakeRoomService> meeting = std::make_shared<FakeRoomService>();
};

TEST_F(MinimisedRoom, ItsBarLiesAboveTheTabsAtAnySize) {
    launch(Guest);
    minimise(Role::Buyer);
    shot("room-bar");
    window.resize(400, 700);
    EXPECT_EQ(user.find("回到房间").parentWidget()->geometry(), QRect(0, 700 - 49 - 55, 400, 55));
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
              std::tuple("999", "1001", "302", room));
    EXPECT_EQ(meeting->exitCount, 0);
}

TEST_F(MinimisedRoom, IsLeftFromTheBar) {
    launch(Guest);
    minimise(Role::Buyer);
    user.tap("退出");
    EXPECT_FALSE(user.sees("回到房间"));
    EXPECT_FALSE(center.currentRoom());
    EXPECT_TRUE(center.currentOrderId().isNull());
    EXPECT_TRUE(RoomService::currentService(Role::Buyer));
    meeting->left.send();
    EXPECT_FALSE(RoomService::currentService(Role::Buyer));
}

TEST_F(MinimisedRoom, AHostsLogoutLeavesItBeforeTheStackEnds) {
    launch(Host);
    user.tap("我的");
    user.tap("设置");
    minimise(Role::Seller);
    user.tap("退出登录");
    user.answer("是的");
    EXPECT_EQ(meeting->exitCount, 1);
    EXPECT_THAT(platform.calls, IsEmpty());
    meeting->left.send();
    EXPECT_THAT(platform.calls, ElementsAre("client.logout"));
}

TEST_F(MinimisedRoom, OutlivesAnExpiredLoginUntilSomebodyElseSignsIn) {
    Subject<> stackEnded;
    platform.client.loggingOut = stackEnded.first();
    launch(Host);
    minimise(Role::Seller);
    center.tokenInvalidSignal.send();
    user.answer("取消");
    signIn(Host);
    EXPECT_EQ(meeting->exitCount, 0);
    platform.calls.clear();

    signIn(Newcomer);
    EXPECT_FALSE(user.sees("回到房间"));
    EXPECT_THAT(platform.calls, IsEmpty());
    meeting->left.send();
    signIn(Guest);
    EXPECT_THAT(platform.calls, ElementsAre("client.logout"));
    stackEnded.send();
    EXPECT_THAT(platform.calls, ElementsAre("client.logout", "client.login 102"));
    EXPECT_EQ(meeting->exitCount, 1);
}

} // namespace

} // namespace mirovo
