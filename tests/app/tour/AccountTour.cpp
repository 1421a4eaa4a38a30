// The start, the account and the settings, as a new user and then a host meet them.

#include "tests/app/tour/Tour.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QPushButton>

namespace mirovo {

namespace {

using peers::sample::Host;

constexpr auto NewPhone = "13912345678";
constexpr auto NickName = "爱提问的周可可和她的两只猫咪 Coco";

class AccountTour : public Tour {
protected:
    AccountTour() : Tour("account") {}

    void typeSmsCode(const QString& phone) {
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(phone));
    }

    void seeTheWelcomePagesAndTabs() {
        at("LaunchVC", "launch");
        ASSERT_TRUE(program.launch());
        for (const char* page : {"welcome-find", "welcome-book", "welcome-meet"}) {
            at("WelcomeVC", page);
            user.swipeLeft();
        }
        user.tap("立即体验");
        user.tap("我的");
        at("MineVC", "visitor");
    }

    void signUp() {
        user.tap("登录");
        at("LoginVC", "sign-in");
        user.tap("注册账号");
        user.type("phoneField", NewPhone);
        typeSmsCode(NewPhone);
        user.type("passwordField", "first-secret");
        at("RegisterVC", "sign-up");
        user.tap("《Mirovo用户协议》");
        at("WebViewController", "user-agreement", [this] { return isWebPageDrawn(); });
        user.back();
        user.tap("nextBtn");
    }

    void completeTheProfile() {
        at("PerfectInformationVC", "profile-empty");
        user.tap("cameraBtn");
        user.answer("从手机相册选择");
        at("ImagePicker", "profile-photo");
        user.tap("确定");
        user.type("nickField", NickName);
        user.tap("sexButton");
        user.answer("女");
        user.tap("residenceButton");
        user.pick("浙江");
        at("PerfectInformationVC", "profile-city");
        user.answer("确定");
        at("PerfectInformationVC", "profile");
        user.tap("completeBtn");
        at("MineVC", "member");
        EXPECT_TRUE(user.sees(NickName));
    }

    void signOut() {
        user.tap("设置");
        user.tap("退出登录");
        at("SettingsVC", "sign-out");
        user.answer("是的");
        user.tap("登录");
    }

    void signIn(const QString& phone, const QString& password) {
        user.type("phoneTextField", phone);
        user.type("passwordTextField", password);
        user.tap("loginBtn");
    }

    void resetTheForgottenPassword() {
        signIn(NewPhone, "forgotten");
        at("LoginVC", "sign-in-refused");
        user.answer("好的");
        user.tap("忘记密码？");
        user.type("phoneField", NewPhone);
        typeSmsCode(NewPhone);
        at("ForgetPasswordVC", "forgotten-password");
        user.tap("nextBarBtn");
        for (const char* field : {"passwordField", "confirmField"})
            user.type(field, "second-secret");
        at("ResettingPasswordVC", "new-password");
        user.tap("completeBtn");
        signIn(NewPhone, "second-secret");
        EXPECT_TRUE(user.sees(NickName));
    }

    void changeThePhone() {
        constexpr auto LaterPhone = "13987654321";
        user.tap("设置");
        user.tap("手机");
        user.type("loginPasswordField", "second-secret");
        typeSmsCode(NewPhone);
        at("ModifyPhoneVC", "change-phone");
        user.tap("nextBatItem");
        user.type("phoneField", LaterPhone);
        typeSmsCode(LaterPhone);
        at("ForgetPasswordVC", "new-phone");
        user.tap("nextBarBtn");
    }

    void readTheInformationPages() {
        user.tap("设置");
        at("SettingsVC", "settings");
        user.tap("关于Mirovo");
        at("AboutUsVC", "about");
        user.tap("Mirovo协议");
        at("AgreementVC", "agreement");
        user.back();
        user.back();
        user.tap("意见反馈");
        user.type("enteringTextView", "希望能收藏喜欢的话题");
        at("FeedbackVC", "feedback");
        user.tap("提交");
        user.answer("确认");
    }

    void changeThePasswords() {
        user.tap("提现密码管理");
        user.type("loginPasswordField", peers::sample::HostPayPassword);
        typeSmsCode(Host.telephone);
        at("ModifyPhoneVC", "withdrawal-check");
        user.tap("忘记提现密码？");
        at("ModifyPhoneVC", "withdrawal-forgotten");
        user.back();
        user.tap("nextBatItem");
        for (const char* field : {"setPayPasswordField", "repeatPasswordField"})
            user.type(field, "135790");
        at("SetPayPasswordVC", "withdrawal-password");
        user.tap("commitBtn");

        user.tap("设置");
        user.tap("修改密码");
        user.type("passwordField", Host.password);
        for (const char* field : {"confirmField", "modifyPasswordField"})
            user.type(field, "third-secret");
        at("ResettingPasswordVC", "change-password");
        user.tap("completeBtn");
    }

    /// A new password ends the login, which the next request finds out.
    void signInAgain() {
        at("MineVC", "login-expired");
        user.answer("登录");
        signIn(Host.telephone, "third-secret");
        at("MineVC", "host");
        EXPECT_TRUE(user.sees(Host.nickName));
        EXPECT_THAT(window.windowTitle().toStdString(), testing::MatchesRegex(R"(Mirovo \([0-9]+\))"));
    }
};

TEST_F(AccountTour, LeadsThroughEveryScreen) {
    seeTheWelcomePagesAndTabs();
    signUp();
    completeTheProfile();
    signOut();
    resetTheForgottenPassword();
    changeThePhone();
    signOut();
    signIn(Host.telephone, Host.password);
    readTheInformationPages();
    changeThePasswords();
    signInAgain();
}

TEST_F(AccountTour, ThePhotoDialogIsChineseToo) {
    const Disposable choosing = PhotoSource().choose(PhotoSource::Kind::Library).listen();
    const auto* buttons = window.findChild<QFileDialog*>()->findChild<QDialogButtonBox*>();
    EXPECT_EQ(buttons->button(QDialogButtonBox::Cancel)->text(), "取消");
}

} // namespace

} // namespace mirovo
