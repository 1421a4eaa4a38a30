#include "app/base/UserDefaults.h"
#include "app/data/Affix.h"
#include "app/data/StoredLogin.h"
#include "app/data/api/XKNetworkManager.h"
#include "tests/app/data/DataTest.h"

#include <QImage>

namespace mirovo {
namespace {

struct AccountWay : DataTest {
    Recorder<bool> logins{center.loginSignal};
    Recorder<Unit> expiries{center.tokenInvalidSignal};

    static Signal<Ref<User>> guestLogin() { return User::loginWithUsername(Guest.telephone, Guest.password, {}); }

    Signal<Ref<User>> restart() {
        center.setLoginUser(StoredLogin::load());
        return center.loginUser()->userInfo();
    }
};

TEST_F(AccountWay, AnAnswerWithoutATokenOrAProfileIsNoLogin) {
    service.misbehave("api/user/login", peers::Fault::payload({{"user_id", "7"}}).once());
    EXPECT_EQ(errorOf(guestLogin()), Error::serverFault());
    EXPECT_FALSE(center.loginUser());

    valueOf(guestLogin());
    service.misbehave("api/user/user_info", peers::Fault::answer({.body = R"({"RESPONSE_STATUS":100})"}));
    EXPECT_EQ(errorOf(restart()), Error::serverFault());
    EXPECT_THAT(logins.values, ElementsAre(true));
}

TEST_F(AccountWay, APictureThatCannotBeEncodedIsNotUploaded) {
    valueOf(guestLogin());
    EXPECT_EQ(errorOf(Affix::uploadImage({}, UploadType::Avatar)), XKNetworkManager::makeInvalidParameterError());
    EXPECT_EQ(errorOf(Affix::uploadImages({QImage()})), XKNetworkManager::makeInvalidParameterError());
}

TEST_F(AccountWay, FromRegistrationToLogout) {
    const QString phone = "13912345678";
    const QString code = smsCode(phone, CaptchaType::Register);
    const auto user = valueOf(User::registerWithUsername(phone, "p+w &d1", "p+w &d1", code, {}));
    EXPECT_EQ(center.loginUser(), user);
    // A service that only registers is asked for the login, which goes with the typed password.
    const QString password = user->orlithPassword().isEmpty() ? "p+w &d1" : user->orlithPassword();
    EXPECT_THAT(service.stackCalls, ElementsAre("login " + user->orlithId() + ' ' + password));
    EXPECT_TRUE(User::isAuth());
    EXPECT_FALSE(UserDefaults::contains("defaultToken"));

    EXPECT_EQ(valueOf(restart())->telephone(), phone);
    valueOf(User::changePasswordWithOldPassword("p+w &d1", "second", "second"));
    EXPECT_THAT(logins.values, ElementsAre(true, true));

    service.expireLogins();
    const auto expired = await(restart());
    EXPECT_TRUE(expired.completed && expired.values.empty());
    EXPECT_EQ(expiries.values.size(), 1u);
    EXPECT_EQ(logins.values.size(), 2u);

    EXPECT_EQ(errorOf(User::loginWithUsername(phone, "p+w &d1", {})).displayText(), "手机号或密码错误");
    valueOf(User::loginWithUsername(phone, "second", {}));
    EXPECT_EQ(service.stackCalls.back(), "login " + user->orlithId() + " second");

    valueOf(center.loginUser()->logout());
    EXPECT_TRUE(await(restart()).values.empty());
    StoredLogin::clear();
    EXPECT_FALSE(User::isAuth());
    EXPECT_FALSE(StoredLogin::load());
}

TEST_F(AccountWay, LoginTakesEffectThenDeliversThenAnnouncesThenCompletes) {
    QStringList log;
    const auto announced = center.loginSignal.listen([&] { log << "announced"; });
    await(guestLogin()
              .onValue([&] { log << (center.loginUser() && User::isAuth() ? "value" : "too early"); })
              .onSuccess([&] { log << "completed"; }));
    EXPECT_THAT(log, ElementsAre("value", "announced", "completed"));
}

TEST_F(AccountWay, LoginIsAnnouncedEvenWhenItClosesItsScreen) {
    auto screen = std::make_unique<QObject>();
    guestLogin().subscribe(screen.get(), [&] { screen.reset(); });
    ASSERT_TRUE(runUntil([&] { return !screen; }));
    EXPECT_THAT(logins.values, ElementsAre(true));
}

TEST_F(AccountWay, SocialLoginUsesTheAnswersPasswordAndIsNotAnnounced) {
    const auto user = valueOf(User::loginWithTheThirdWithType(SocialType::WeChat, GuestWeChatOpenId, {}));
    EXPECT_THAT(service.stackCalls, ElementsAre("login " + user->orlithId() + ' ' + user->orlithPassword()));
    EXPECT_EQ(StoredLogin::load()->token(), user->token());
    EXPECT_THAT(logins.values, IsEmpty());
}

TEST_F(AccountWay, FailedLoginLeavesTheEarlierOne) {
    const auto host = valueOf(User::loginWithUsername(Host.telephone, Host.password, {}));
    for (const Fault& fault : {Fault::refuse("no"), Fault::expiredLogin(), Fault::rubbish(), Fault::cut(),
                               Fault::payload({}), Fault::payload(json(R"({"user_id":9,"tags":[{}]})"))}) {
        service.misbehave(fault);
        EXPECT_THAT(await(guestLogin()).values, IsEmpty());
    }
    EXPECT_EQ(center.loginUser(), host);
    EXPECT_EQ(StoredLogin::load()->userId(), Host.id);
    EXPECT_EQ(service.stackCalls.size(), 1);
    EXPECT_EQ(logins.values.size(), 1u);
}

TEST_F(AccountWay, StackIsLoggedOutOnlyAfterTheServiceAndTheCallerAreDone) {
    const auto logout = service.actAs(Guest)->logout().onSuccessOrEmpty([&] { service.stackCalls << "caller"; });
    service.misbehave(Fault::refuse("no").once());
    errorOf(logout);
    EXPECT_THAT(service.stackCalls, IsEmpty());

    valueOf(logout);
    EXPECT_THAT(await(logout).values, IsEmpty());
    EXPECT_THAT(service.stackCalls, ElementsAre("caller", "logout", "caller", "logout"));
}

TEST_F(AccountWay, FieldOfTheLoggedInUserIsFollowed) {
    const Recorder names(center.followLoginUser(&User::nickName).distinct());
    const auto user = service.actAs(Guest);
    valueOf(user->updateInfoWithNickName("小满", {}, User::SexUnchanged, {}, {}, {}));
    center.setLoginUser(nullptr);
    EXPECT_THAT(names.values, ElementsAre(QString(), Guest.nickName, "小满", QString()));
}

TEST_F(AccountWay, RequestCarriesTheCredentialsOfTheMomentOfTheCall) {
    const auto user = std::make_shared<User>();
    user->userId = "7";
    user->token = "a+b/c= d";
    center.setLoginUser(user);
    const auto early = User::fansListWithPageNum(2);
    center.setLoginUser(nullptr);
    await(early);
    await(User::fansListWithPageNum(2));
    EXPECT_TRUE(service.requests()[0].target.endsWith("api/fans/my?user_id=7&auth_token=a%2Bb%2Fc%3D%20d&page=2"));
    EXPECT_TRUE(service.requests()[1].target.endsWith("api/fans/my?page=2"));
}

TEST_F(AccountWay, WelcomeIsRemembered) {
    EXPECT_FALSE(User::isShownWelcome());
    User::setShownWelcome();
    EXPECT_TRUE(User::isShownWelcome());
}

} // namespace
} // namespace mirovo
