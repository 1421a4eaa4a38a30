#include "tests/app/launch/AppTest.h"

namespace mirovo {

namespace {

class Launch : public AppTest {};

TEST_F(Launch, TheFirstOneLeadsThroughTheWelcomePagesToTheTabs) {
    ASSERT_TRUE(app.didFinishLaunching());
    shot("welcome-1");
    user.swipeRight();
    EXPECT_TRUE(user.sees("找到你想见的人"));
    user.swipeLeft();
    shot("welcome-2");
    user.swipeLeft();
    user.swipeLeft();
    EXPECT_TRUE(user.sees("面对面，聊个明白"));
    shot("welcome-3");
    EXPECT_FALSE(User::isShownWelcome());

    user.tap("立即体验");
    EXPECT_EQ(user.screenName(), "IndexVC");
    EXPECT_TRUE(User::isShownWelcome());
    EXPECT_EQ(service.requests(UnreadPath).size(), 1u);
    EXPECT_EQ(service.requests("api/site/proCity").size(), 1u);
    user.tap("发现");
    EXPECT_EQ(user.screenName(), "DiscoverVC");
    user.tap("我的");
    shot("visitor");
    user.tap("登录");
    EXPECT_EQ(user.screenName(), "Login");
}

TEST_F(Launch, SetsUpThePlatformInOrder) {
    for (const char* key : {"RTC_APP_KEY", "WECHAT_APP_ID", "WEIBO_APP_KEY", "ANALYTICS_APP_KEY", "PUSH_API_KEY"})
        qputenv(QByteArray("MIROVO_") + key, key);
    ASSERT_TRUE(app.didFinishLaunching(LaunchOptions{.remoteNotification = QJsonObject()}));
    platform.device.tokens.send("T");
    EXPECT_THAT(platform.calls,
                ElementsAre("media.audio", "media.video", "client.init RTC_APP_KEY", "client.loginManager",
                            "wechat.register WECHAT_APP_ID", "weibo.register WEIBO_APP_KEY", "analytics.version",
                            "analytics.start ANALYTICS_APP_KEY", "device.notificationSettings",
                            "push.register PUSH_API_KEY", "push.notification", "client.options", "client.token T",
                            "push.token T"));
    EXPECT_EQ(center.channelId(), "channel-7");
}

TEST_F(Launch, StopsWhenTheStackCannotStart) {
    platform.client.starts = false;
    EXPECT_FALSE(app.didFinishLaunching());
    EXPECT_THAT(platform.calls.last().toStdString(), testing::StartsWith("client.init"));
    EXPECT_EQ(user.screenName(), "LaunchVC");
    EXPECT_THAT(service.requests(), IsEmpty());
    shot("launch");
}

TEST_F(Launch, RestoresAStoredLogin) {
    storeLogin(Guest);
    setUnread(3);
    ASSERT_TRUE(app.didFinishLaunching());
    EXPECT_EQ(center.loginUser()->userId(), Guest.id);
    EXPECT_EQ(user.screenName(), "IndexVC");
    EXPECT_THAT(platform.calls, testing::Contains("client.login 102 unless elsewhere"));
    EXPECT_EQ(badge(), "3");
    EXPECT_EQ(platform.device.iconBadgeNumber(), 3);
}

TEST_F(Launch, AnIncompleteProfileIsAskedForOverTheTabs) {
    launch(Newcomer);
    EXPECT_EQ(user.screenName(), "PerfectInformationVC");
    window.visibleViewController()->dismissViewController();
    EXPECT_EQ(user.screenName(), "IndexVC");
}

TEST_F(Launch, KeepsTheLoginWithoutAProfileAndLogsTheStackInWhenOneComes) {
    storeLogin(Guest);
    service.misbehave(ProfilePath, Fault::answer({.body = R"({"RESPONSE_STATUS":100})"}).once());
    ASSERT_TRUE(app.didFinishLaunching());
    user.wait(1min);
    EXPECT_EQ(user.screenName(), "IndexVC");
    EXPECT_FALSE(user.question());
    EXPECT_TRUE(center.loginUser());
    EXPECT_EQ(service.requests(ProfilePath).size(), 1u) << "the service might never have one";
    EXPECT_THAT(platform.calls.filter("client.login "), IsEmpty());

    // Once is enough: the user's other phone may have the login by the time of the next.
    for (int times = 0; times < 2; ++times) {
        support::valueOf(center.loginUser()->userInfo());
        EXPECT_THAT(platform.calls.filter("client.login "), ElementsAre("client.login 102 unless elsewhere"));
    }
}

TEST_F(Launch, WithoutAnAnswerTheStackLogsInOnceThereIsOne) {
    storeLogin(Guest);
    service.misbehave(ProfilePath, Fault::cut());
    ASSERT_TRUE(app.didFinishLaunching());
    user.wait(1min);
    const peers::Reply signInPage{.type = "text/html", .body = "<h1>Wi-Fi</h1>"};
    for (const peers::Reply& reply : {signInPage, peers::Reply{.status = 502}}) {
        service.misbehave(ProfilePath, Fault::answer(reply));
        user.wait(1min);
    }
    EXPECT_EQ(user.screenName(), "IndexVC");
    EXPECT_THAT(platform.calls.filter("client.login "), IsEmpty());
    service.behave();
    user.wait(10s);
    EXPECT_THAT(platform.calls.filter("client.login "), ElementsAre("client.login 102 unless elsewhere"));
    service.clearRequests();
    user.wait(1min);
    EXPECT_THAT(service.requests(ProfilePath), IsEmpty());
}

TEST_F(Launch, AnAnswerThatMayStayIsAskedForAgainWhenTheUserComesBack) {
    launch();
    for (const auto& [status, requests] : {std::pair{403, 1u}, {404, 1u}, {408, 3u}, {503, 3u}}) {
        storeLogin(Guest);
        service.clearRequests();
        service.misbehave(ProfilePath, Fault::answer({.status = status}));
        center.welcomeSignal.send();
        user.settle();
        user.wait(10s);
        user.wait(10s);
        EXPECT_EQ(service.requests(ProfilePath).size(), requests) << status;

        service.behave();
        service.clearRequests();
        for (int times = 0; times < 2; ++times)
            for (const Device::State state : {Device::State::Background, Device::State::Active}) {
                platform.device.state = state;
                user.settle();
            }
        user.wait(10s);
        EXPECT_EQ(service.requests(ProfilePath).size(), 1u) << status;
        EXPECT_EQ(center.loginUser()->nickName(), Guest.nickName) << status;
    }
}

TEST_F(Launch, ASignInThatLeavesTheStacksAccountOutLogsItInWithTheProfile) {
    launch();
    service.misbehave("api/user/login",
                      Fault::payload({{"user_id", Guest.id}, {"auth_token", service.issueToken(Guest)}}));
    support::valueOf(User::loginWithUsername(Guest.telephone, Guest.password, {}));
    EXPECT_THAT(platform.calls.filter("client.login"), IsEmpty());
    support::valueOf(center.loginUser()->userInfo());
    EXPECT_THAT(platform.calls.filter("client.login"), ElementsAre("client.login 102"));
}

TEST_F(Launch, TheTabsDoNotWaitLongForTheProfile) {
    storeLogin(Newcomer);
    service.misbehave(ProfilePath, Fault::hold());
    user.setWaitsForNetwork(false);
    ASSERT_TRUE(app.didFinishLaunching());
    EXPECT_EQ(user.screenName(), "LaunchVC");
    user.wait(5s);
    EXPECT_EQ(user.screenName(), "IndexVC");
    const MainVC* const tabs = MainVC::installed();

    service.release();
    user.setWaitsForNetwork(true);
    EXPECT_EQ(user.screenName(), "IndexVC") << "the profile's form lies over what the user has begun";
    EXPECT_EQ(MainVC::installed(), tabs) << "the user had begun to use them";
}

TEST_F(Launch, AnExpiredStoredLoginEndsOnTheTabs) {
    storeLogin(Guest);
    service.expireLogins();
    ASSERT_TRUE(app.didFinishLaunching());
    EXPECT_EQ(user.question(), expiryAlert);
    shot("expired");
    user.answer("取消");
    EXPECT_FALSE(user.question());
    EXPECT_EQ(user.screenName(), "IndexVC");
}

TEST_F(Launch, APushOpenedBeforeTheTabsExistIsFollowedWhenTheyDo) {
    storeLogin(Guest);
    ASSERT_TRUE(app.didFinishLaunching());
    ASSERT_FALSE(MainVC::installed());
    center.touchHostSignal.send();
    center.unreadMessagesSignal.send(2);
    EXPECT_EQ(platform.device.iconBadgeNumber(), 2);
    platform.device.state = Device::State::Inactive;
    platform.device.remoteNotifications.send();
    EXPECT_EQ(user.screenName(), "MessageListVC");
}

} // namespace

} // namespace mirovo
