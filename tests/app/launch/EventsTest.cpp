#include "app/shell/bases/SegmentedController.h"
#include "tests/app/launch/AppTest.h"

namespace mirovo {

namespace {

class Events : public AppTest {
protected:
    support::Recorder<bool> logins{center.loginSignal};
    support::Recorder<bool> dotsHidden{center.readRedDotSignal};
};

TEST_F(Events, AnExpiredLoginAsksOnceAndIsForgottenWhateverTheAnswer) {
    launch(Guest);
    for (const QString answer : {"取消", "登录"}) {
        storeLogin(Guest);
        const Ref<User> guest = service.actAs(Guest);
        logins.values.clear();
        service.expireLogins();
        guest->myInfo().start();
        guest->myInfo().start();
        EXPECT_EQ(user.question(), expiryAlert);
        EXPECT_TRUE(StoredLogin::exists());

        user.answer(answer);
        EXPECT_FALSE(user.question());
        EXPECT_FALSE(StoredLogin::exists());
        EXPECT_FALSE(center.loginUser());
        EXPECT_EQ(user.screenName(), answer == "登录" ? "LoginVC" : "IndexVC");
        EXPECT_EQ(logins.values, answer == "登录" ? std::vector<bool>() : std::vector{false});
    }
    EXPECT_THAT(platform.calls, IsEmpty()) << "a meeting under way must go on";

    const ScreenPtr login = window.presentedViewController();
    center.tokenInvalidSignal.send();
    user.answer("登录");
    EXPECT_EQ(window.presentedViewController(), login) << "a late answer laid a second login over the first";

    center.tokenInvalidSignal.send();
    const Ref<User> host = service.actAs(Host);
    user.answer("取消");
    EXPECT_EQ(center.loginUser(), host) << "the alert was not about this login";
}

TEST_F(Events, BadgesAndDotsFollowTheLogin) {
    setUnread(0);
    launch(Guest);
    EXPECT_EQ(badge(), "");
    setUnread(12, 1);
    center.loginSignal.send(true);
    EXPECT_EQ(badge(), "12");
    EXPECT_THAT(dotsHidden.values, ElementsAre(false));

    center.loginSignal.send(true);
    center.loginSignal.send(false);
    EXPECT_EQ(badge(), "") << "an answer for the user who left came late";
    EXPECT_EQ(platform.device.iconBadgeNumber(), 0);
    EXPECT_THAT(dotsHidden.values, ElementsAre(false, true));
}

TEST_F(Events, APushAsksBeforeItShowsTheMessages) {
    setUnread(0);
    launch(Guest);
    user.tap("我的");
    user.tap("设置");
    setUnread(5);
    platform.device.remoteNotifications.send({{"qid_type", 1}});
    EXPECT_EQ(user.question(), (Question::Texts{"您收到一条消息", "是否去查看", "否", {"是"}}));
    EXPECT_THAT(platform.calls, ElementsAre("client.notification"));
    EXPECT_THAT(dotsHidden.values, ElementsAre(false));
    EXPECT_EQ(badge(), "5");
    user.answer("否");
    EXPECT_EQ(user.screenName(), "SettingsVC");

    platform.device.remoteNotifications.send();
    user.answer("是");
    EXPECT_EQ(user.screenName(), "MessageListVC");
    user.back();
    EXPECT_EQ(user.screenName(), "MinePage");
    EXPECT_THAT(dotsHidden.values, ElementsAre(false));
}

TEST_F(Events, APushInTheBackgroundChangesNothingForAVisitor) {
    launch();
    platform.device.state = Device::State::Background;
    platform.device.remoteNotifications.send({{"qid_type", 1}});
    EXPECT_FALSE(user.question());
    EXPECT_EQ(user.screenName(), "IndexVC");
    EXPECT_THAT(dotsHidden.values, IsEmpty());
    EXPECT_THAT(service.requests(), IsEmpty());
}

TEST_F(Events, TheStackIsKeptAliveInTheBackgroundAndRefreshedOnReturn) {
    launch(Guest);
    platform.device.state = Device::State::Background;
    user.wait(1199s);
    EXPECT_THAT(platform.calls, ElementsAre("client.refresh"));

    setUnread(7);
    platform.device.state = Device::State::Inactive;
    platform.device.state = Device::State::Active;
    user.wait(1h);
    EXPECT_THAT(platform.calls, ElementsAre("client.refresh", "client.refresh"));
    EXPECT_EQ(badge(), "7");
}

TEST_F(Events, WhoComesBackToTheWindowSeesWhatIsUnread) {
    setUnread(0);
    launch(Guest);
    platform.device.state = Device::State::Inactive;
    setUnread(3);
    EXPECT_EQ(badge(), "");
    platform.device.state = Device::State::Active;
    EXPECT_EQ(badge(), "3");
    EXPECT_THAT(platform.calls, IsEmpty()) << "it was no return from the background";
}

TEST_F(Events, UrlsGoToWeChatFirstAndAudioComesBackAfterAnInterruption) {
    launch();
    platform.device.openedUrls.send(QUrl("wx://a"));
    platform.device.openedUrls.send(QUrl("wb://b"));
    platform.media.interruption.send(MediaDevices::Interruption::Began);
    platform.media.interruption.send(MediaDevices::Interruption::Ended);
    user.settle();
    EXPECT_THAT(platform.calls, ElementsAre("wechat.open wx://a", "wechat.open wb://b", "weibo.open wb://b",
                                            "media.playAndRecord", "media.speaker"));
}

struct Home : SegmentedController {
    std::vector<ScreenPtr> pages{std::make_shared<ViewController>(), std::make_shared<ViewController>()};

    QStringList titles() override { return {"topics", "meetings"}; }
    std::vector<ScreenPtr> subViewControllers() override { return pages; }
};

TEST_F(Events, TheJumpToTheMeetingsSelectsTheHomeTabsSecondSegment) {
    const auto home = loadFromNibFile<Home>();
    const Disposable replaced = Registry::replaceScreen("IndexVC", [home](const std::any&) { return home; });
    launch();
    user.tap("我的");
    center.touchHostSignal.send();
    user.settle();
    EXPECT_EQ(MainVC::installed()->selectedIndex(), MainVC::HomeTab);
    EXPECT_EQ(home->currentIndex(), 1);
}

} // namespace

} // namespace mirovo
