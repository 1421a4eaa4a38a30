#include "app/data/StoredLogin.h"
#include "app/ui/screens/KeyboardUtil.h"
#include "tests/app/account/AccountScreenTest.h"

#include <QTest>

namespace mirovo {

namespace {

class Login : public AccountScreenTest {
protected:
    Login() { openLogin(); }

    void logIn(const QString& phone, const QString& password) {
        user.type("phoneTextField", phone);
        user.type("passwordTextField", password);
        user.tap("loginBtn");
    }
    void weChatGrants(const QJsonObject& profile) { platform.weChat.answer = Signal<QJsonObject>::just(profile); }

    support::Recorder<bool> logins{center.loginSignal};
    support::Recorder<Unit> profileWanted{center.perfectinformationCommand};
};

TEST_F(Login, SignsInAfterARefusal) {
    shot("login");
    center.channelId = "channel-7";
    logIn(Guest.telephone, "mistaken");
    shot("login-refused");
    EXPECT_EQ(readAlert(), "登录失败|手机号或密码错误|好的");
    service.misbehave("api/user/login", Fault::cut().once());
    user.tap("loginBtn");
    EXPECT_EQ(readAlert(), "登录失败|请求任务超时|好的");
    expectReasonOnExpiry("api/user/login", "loginBtn");
    EXPECT_THAT(logins.values, IsEmpty());

    // Without clearing the field first, as anybody would.
    user.tap("passwordTextField");
    shot("login-again");
    QTest::keyClicks(window.focusWidget(), Guest.password);
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_EQ(center.loginUser()->userId(), Guest.id);
    EXPECT_EQ(lastForm("api/user/login")["channel_id"], "channel-7");
    EXPECT_EQ(logins.values.size(), service.isForeign ? 2 : 1);
    EXPECT_THAT(profileWanted.values, IsEmpty());
    EXPECT_EQ(service.requests("api/user/user_info").size(), service.isForeign) << "the answer had the profile";
}

TEST_F(Login, OneThatWasGivenUpDoesNotReplaceTheNext) {
    service.misbehave("api/user/login", Fault::hold().once());
    user.setWaitsForNetwork(false);
    logIn(Guest.telephone, Guest.password);
    user.waitUntil([this] { return service.requests("api/user/login").size() == 1; }, "the slow sign-in");
    user.tap("icn_close");
    EXPECT_TRUE(acceptsLogin(Host.telephone, Host.password));
    service.release();
    user.setWaitsForNetwork(true);
    user.settle();
    EXPECT_EQ(center.loginUser()->userId(), Host.id);
    EXPECT_THAT(logins.values, ElementsAre(true));
}

TEST_F(Login, AsksForNoProfileOnceTheUserHasGoneOn) {
    service.misbehave("api/user/login", Fault::payload({{"user_id", "7"}, {"auth_token", "t"}}));
    Fault incomplete = Fault::payload({{"name", "王五"}});
    incomplete.holds = true;
    service.misbehave("api/user/user_info", incomplete);
    user.setWaitsForNetwork(false);
    logIn(Guest.telephone, Guest.password);
    user.waitUntil([this] { return !service.requests("api/user/user_info").empty(); }, "the slow profile");
    user.tap("icn_close");
    service.release();
    user.setWaitsForNetwork(true);
    user.settle();
    EXPECT_TRUE(center.loginUser());
    EXPECT_THAT(profileWanted.values, IsEmpty());
}

TEST_F(Login, NeedsElevenDigitsAndSixCharacters) {
    EXPECT_FALSE(isOn("loginBtn"));
    user.type("phoneTextField", "138000000\n");
    EXPECT_EQ(window.focusWidget()->objectName(), "passwordTextField");
    user.paste("phoneTextField", "012");
    EXPECT_EQ(user.text("phoneTextField"), "138000000");
    user.type("passwordTextField", "123456");
    EXPECT_FALSE(isOn("loginBtn"));

    user.type("phoneTextField", "138000000012");
    EXPECT_EQ(user.text("phoneTextField"), "13800000001");
    EXPECT_TRUE(isOn("loginBtn"));
    EXPECT_EQ(button("loginBtn").backgroundColor(), Ready);
    user.type("passwordTextField", "12345\n");
    EXPECT_FALSE(isOn("loginBtn"));
    EXPECT_EQ(button("loginBtn").backgroundColor(), theme::Disabled);
    EXPECT_THAT(service.requests(), IsEmpty());

    user.tap("icn_close");
    EXPECT_EQ(user.screenName(), Home);
}

TEST_F(Login, AsksForTheProfileWhenAPartOfItIsMissing) {
    service.misbehave("api/user/login", Fault::payload({{"user_id", "7"}, {"auth_token", "t"}}));
    const auto logInWithProfile = [this](const Fault& profile) {
        service.misbehave("api/user/user_info", profile);
        profileWanted.values.clear();
        logIn(Guest.telephone, Guest.password);
        EXPECT_EQ(user.screenName(), Home);
        openLogin();
        return profileWanted.values.size();
    };
    for (const QString missing : {"", "name", "upfile", "city", "sex"}) {
        QJsonObject profile{{"name", "王五"}, {"upfile", "a.png"}, {"city", "杭州"}, {"sex", 0}};
        profile.remove(missing);
        EXPECT_EQ(logInWithProfile(Fault::payload(profile)), missing.isEmpty() ? 0 : 1) << missing.toStdString();
    }
    EXPECT_EQ(logInWithProfile(Fault::cut()), 0) << "nobody knows what is missing, and there is no way back";
}

TEST_F(Login, ByWeChatNeedsTheProfileToo) {
    weChatGrants({{"openid", peers::sample::GuestWeChatOpenId}});
    expectNothingOnExpiry("api/user/user_info", "wechatBtn");
    service.misbehave("api/user/user_info", Fault::refuse("忙").once());
    user.tap("wechatBtn");
    EXPECT_TRUE(user.sees("获取数据失败,请重新登录"));
    EXPECT_EQ(user.screenName(), "LoginVC");
    EXPECT_TRUE(StoredLogin::exists());
    EXPECT_THAT(logins.values, IsEmpty());

    user.tap("wechatBtn");
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_EQ(platform.calls.last(), "wechat.auth snsapi_userinfo 123");
    EXPECT_EQ(center.loginUser()->nickName(), Guest.nickName);
    EXPECT_THAT(logins.values, ElementsAre(true, true));
}

TEST_F(Login, WithoutAnAuthorisationNothingIsSent) {
    const QStringList before = user.texts();
    user.tap("wechatBtn");
    user.tap("weiboBtn");
    EXPECT_EQ(user.texts(), before);
    EXPECT_FALSE(user.isLoading());

    platform.weChat.answer = Signal<QJsonObject>::fail({.domain = "未安装微信"});
    user.tap("wechatBtn");
    EXPECT_TRUE(user.sees("未安装微信"));
    EXPECT_THAT(service.requests(), IsEmpty());
}

TEST_F(Login, ASilentWeChatDoesNotLockTheScreen) {
    Subject<QJsonObject> late;
    platform.weChat.answer = late;
    user.tap("wechatBtn");
    EXPECT_TRUE(user.isLoading());
    user.wait(10s);
    EXPECT_FALSE(user.isLoading());
    late.send({{"openid", peers::sample::GuestWeChatOpenId}});
    EXPECT_EQ(user.screenName(), Home);
}

TEST_F(Login, TheNextWeChatSignInHasItsOwnOverlay) {
    std::optional<Sink<QJsonObject>> pending;
    platform.weChat.answer = Signal<QJsonObject>([&pending](const Sink<QJsonObject>& sink) {
        if (const auto replaced = std::exchange(pending, sink))
            replaced->fail({.domain = "用户取消授权", .code = WeChatClass::Cancelled});
    });
    user.tap("wechatBtn");
    user.wait(10s);
    user.tap("wechatBtn");
    EXPECT_TRUE(user.isLoading());
}

TEST_F(Login, AnUnknownWeChatAccountIsBoundByRegistering) {
    weChatGrants({{"openid", "wechat-new"}, {"nickname", "阿青"}, {"sex", 2}});
    for (const Fault& failure : {Fault::cut(), Fault::rubbish()}) {
        service.misbehave("api/connect/login", failure.once());
        user.tap("wechatBtn");
        EXPECT_EQ(readAlert(), "登录失败|请求任务超时|好的") << "the account may be known";
    }
    // Some services have no user for it, rather than a refusal.
    service.misbehave("api/connect/login", Fault::answer({.body = R"({"RESPONSE_STATUS":100})"}));
    user.tap("wechatBtn");
    EXPECT_FALSE(user.question());
    shot("register-social");
    fillInRegistration();
    user.tap("nextBtn");
    EXPECT_EQ(lastForm("api/user/register")["openid"], "wechat-new");
    EXPECT_FALSE(lastForm("api/user/register").contains("type"));
    EXPECT_EQ(user.text("nickField"), "阿青");
    EXPECT_EQ(user.text("sexLabel"), "女");
}

struct WeiboCase {
    const char* userId;
    const char* nickField;
    const char* sexLabel;
};

class WeiboWithoutProfile : public Login, public testing::WithParamInterface<WeiboCase> {};

TEST_P(WeiboWithoutProfile, InheritsOnlyTheSamePersonsEarlierOne) {
    platform.weibo.answer = {.user = {{"userId", "first"}, {"nickname", "阿青"}, {"sex", 2}}};
    user.tap("weiboBtn");
    user.back();
    platform.weibo.answer = {WeiboAuthorization::GrantedWithoutProfile, {{"userId", GetParam().userId}}};
    user.tap("weiboBtn");
    fillInRegistration();
    user.tap("nextBtn");
    EXPECT_EQ(lastForm("api/user/register")["openid"], GetParam().userId);
    EXPECT_EQ(lastForm("api/user/register")["type"], "2");
    EXPECT_EQ(user.text("nickField"), GetParam().nickField);
    EXPECT_EQ(user.text("sexLabel"), GetParam().sexLabel);
}

INSTANTIATE_TEST_SUITE_P(Login, WeiboWithoutProfile,
                         testing::Values(WeiboCase{"first", "阿青", "女"},
                                         WeiboCase{"second", "请输入昵称", "请选择"}));

class Keyboard : public Login {
protected:
    void raise(int height) {
        user.settle();
        KeyboardUtil::announce(true, {0, window.height() - height, window.width(), height});
    }
    int topOf(const QString& name) { return user.find(name).mapTo(&window, QPoint()).y(); }
};

TEST_F(Keyboard, LeavesTheLoginButtonInSight) {
    raise(100);
    EXPECT_EQ(window.shift(), 0);
    for (const int height : {300, 360}) {
        raise(height);
        EXPECT_EQ(topOf("loginBtn") + button("loginBtn").height() + 10, window.height() - height);
    }
    // A desktop calls the keyboard visible also when none covers the window.
    for (const bool isVisible : {false, true}) {
        raise(300);
        KeyboardUtil::announce(isVisible, {});
        EXPECT_EQ(window.shift(), 0);
    }

    raise(300);
    root->dismissViewController();
    raise(300);
    EXPECT_EQ(window.shift(), 0);
}

TEST_F(Keyboard, MovesThePasswordScreensOnlyOnTheSmallestPhones) {
    user.tap("忘记密码？");
    raise(216);
    EXPECT_EQ(window.shift(), 0);
    window.resize(Window::SmallestSize);
    raise(216);
    EXPECT_EQ(topOf("phoneField"), 20);
    raise(50);
    EXPECT_EQ(window.shift(), -50);
}

} // namespace

} // namespace mirovo
