#include "app/shell/platform/WebViewController.h"
#include "tests/app/launch/AppTest.h"

namespace mirovo {

namespace {

class SettingsScreen : public AppTest {
protected:
    void open(const peers::sample::Account& account) {
        launch(account);
        user.tap("我的");
        user.tap("设置");
    }

    /// The text after a row's title.
    QString detail(const QString& title) {
        const QStringList texts = user.texts();
        return texts.value(texts.indexOf(title) + 1);
    }

    void logOut() {
        user.tap("退出登录");
        EXPECT_EQ(user.question(), (Question::Texts{"是否登出当前账号？", {}, "取消", {"是的"}}));
        user.answer("是的");
    }
};

TEST_F(SettingsScreen, ShowsAGuestsRowsAndOpensTheirScreens) {
    open(Guest);
    shot("settings-guest");
    EXPECT_EQ(user.texts().join(' ').simplified(),
              "设置 手机 138****0002 社交账号绑定 微博 绑定 微信 解绑 关于Mirovo v2.3.4 意见反馈 修改密码 退出登录");
    user.tap("手机");
    EXPECT_EQ(handed<route::IdentityCheck>().modifyType, CaptchaType::ChangePhone);
    user.back();
    user.tap("修改密码");
    EXPECT_EQ(user.screenName(), "ResettingPasswordVC");
    user.back();
    user.tap("关于Mirovo");
    EXPECT_TRUE(user.sees("Mirovo v2.3.4"));
    shot("about");
    user.tap("Mirovo协议");
    EXPECT_EQ(user.screenName(), "AgreementVC");
    shot("agreement");
}

TEST_F(SettingsScreen, AnActiveHostSetsOrChangesTheWithdrawalPassword) {
    open(Host);
    shot("settings-host");
    user.tap("提现密码管理");
    EXPECT_EQ(handed<route::IdentityCheck>().modifyType, CaptchaType::ChangePayPassword);
    const auto reopen = [this] {
        user.back();
        user.back();
        user.tap("设置");
    };
    center.loginUser()->havePaypassword = Number();
    reopen();
    user.tap("提现密码管理");
    EXPECT_EQ(handed<route::IdentityCheck>().modifyType, CaptchaType::SetPayPassword);
    center.loginUser()->sellerSuspend = 2;
    reopen();
    EXPECT_FALSE(user.sees("提现密码管理"));
}

TEST_F(SettingsScreen, LoadsAnewWithoutTakingATapAway) {
    open(Guest);
    user.tapDuring("关于Mirovo", [this] { center.refreshList.execute(); });
    EXPECT_EQ(user.screenName(), "AboutUsVC");
}

TEST_F(SettingsScreen, BindsAndUnbindsSocialAccounts) {
    open(Guest);
    user.tap("微信");
    EXPECT_EQ(user.question()->message, "确定要解除账号与微信的关联吗?\n解除后将无法使用微信登陆此账号。");
    user.answer("确定");
    EXPECT_EQ(detail("微信"), "绑定");

    user.tap("微信");
    user.tap("微博");
    EXPECT_FALSE(user.isLoading());
    EXPECT_THAT(platform.calls, ElementsAre("wechat.auth snsapi_userinfo 234", "weibo.auth"));
    EXPECT_THAT(service.requests("api/connect/bind"), IsEmpty()) << "the user cancelled both";

    platform.weChat.answer = Signal<QJsonObject>::just({{"openid", "another"}});
    user.tap("微信");
    EXPECT_EQ(detail("微信"), "解绑");
    platform.weibo.answer = {.user = {{"userId", peers::sample::HostWeiboOpenId}}};
    user.tap("微博");
    EXPECT_EQ(user.question()->title, "绑定失败");
    user.answer("确认");
    platform.weibo.answer = {.user = {{"userId", "mine"}}};
    user.tap("微博");
    EXPECT_EQ(detail("微博"), "解绑");
}

TEST_F(SettingsScreen, SaysWhichClientIsMissingEvenWithoutTheBindings) {
    platform.weChat.installed = platform.weibo.installed = false;
    service.misbehave("api/connect/check", Fault::cut());
    open(Guest);
    EXPECT_FALSE(user.sees("绑定"));
    user.tap("微信");
    EXPECT_EQ(user.question(), (Question::Texts{"未安装微信", "请先安装微信", "确认"}));
    user.answer("确认");
    user.tap("微博");
    EXPECT_EQ(user.question(), (Question::Texts{"没有安装微博", "请安装微博", "确认"}));
}

TEST_F(SettingsScreen, LogsOutOnlyWhenTheServiceHasHeardIt) {
    setUnread(4);
    open(Guest);
    service.misbehave("api/user/logout", Fault::cut().once());
    logOut();
    EXPECT_EQ(user.screenName(), "MinePage");
    EXPECT_EQ(user.question(), (Question::Texts{"退出失败", "请求任务超时", "确认"}));
    EXPECT_TRUE(StoredLogin::exists());
    EXPECT_THAT(platform.calls, IsEmpty());

    user.answer("确认");
    user.tap("设置");
    logOut();
    EXPECT_TRUE(user.sees("登录"));
    EXPECT_FALSE(StoredLogin::exists());
    EXPECT_EQ(badge(), "");
    EXPECT_THAT(platform.calls, ElementsAre("client.logout"));
}

TEST_F(SettingsScreen, ALogoutThatIsAnsweredLateLeavesTheNextLogin) {
    open(Guest);
    service.misbehave("api/user/logout", Fault::hold());
    user.setWaitsForNetwork(false);
    logOut();
    user.waitUntil([this] { return !service.requests("api/user/logout").empty(); }, "the request");
    const Ref<User> host = service.signIn(Host);

    service.release();
    user.setWaitsForNetwork(true);
    user.settle();
    EXPECT_EQ(center.loginUser(), host);
    EXPECT_TRUE(StoredLogin::exists());
    EXPECT_THAT(platform.calls, ElementsAre("client.logout", "client.login 101"));
}

TEST_F(SettingsScreen, AsksForALoginAndCanBeLeftAfterTheOneBeforeHasExpired) {
    service.misbehave("api/connect/check", Fault::expiredLogin());
    open(Guest);
    user.answer("取消");
    for (const char* row : {"手机", "微博", "微信", "意见反馈", "修改密码"}) {
        user.tap(row);
        EXPECT_EQ(user.screenName(), "Login") << row;
        user.tap("关闭");
    }
    logOut();
    EXPECT_TRUE(user.sees("登录"));
}

TEST_F(SettingsScreen, FeedbackIsASuccessOnlyWhenTheServiceTookIt) {
    constexpr auto Path = "api/feedback/create";
    open(Guest);
    user.tap("意见反馈");
    shot("feedback");
    user.tap("提交");
    EXPECT_EQ(user.question()->title, "反馈失败");
    EXPECT_EQ(service.requests(Path).size(), 1u) << "an empty text is the service's to refuse";
    user.answer("确认");

    user.type("enteringTextView", "很好用");
    user.tap("提交");
    EXPECT_EQ(user.question(), (Question::Texts{"反馈成功", " ", "确认"}));
    EXPECT_EQ(service.requests(Path).back().form["content"], "很好用");
    user.answer("确认");

    user.tap("意见反馈");
    service.expireLogins();
    user.tap("提交");
    user.answer("取消");
    EXPECT_FALSE(user.question());
    EXPECT_FALSE(user.isLoading());
    EXPECT_EQ(user.screenName(), "FeedbackVC");
}

class WebPage : public AppTest {};

TEST_F(WebPage, LoadsNothingButWebAddresses) {
    for (const char* url : {"", "file:///etc/passwd", "javascript:alert(1)"}) {
        show<WebViewController>(QUrl(url));
        EXPECT_THAT(user.texts(), IsEmpty()) << url;
    }
    window.setRootViewController(WebViewController::servicePage("weixin/site/question?type=app", "常见问题"));
    EXPECT_TRUE(user.sees(service.baseUrl().toString() + "weixin/site/question?type=app"));
}

TEST_F(SettingsScreen, FollowsTheLoginThatChangesUnderIt) {
    open(Guest);
    center.setLoginUser(nullptr);
    EXPECT_FALSE(user.sees("138****0002"));
    EXPECT_FALSE(user.sees("解绑"));
    service.actAs(Host);
    center.loginSignal.send(true);
    EXPECT_EQ(detail("手机"), "138****0001");
    EXPECT_TRUE(user.sees("提现密码管理"));
}

} // namespace

} // namespace mirovo
