// The whole app, as a new user and then a host meet it. `./run --tour DIR` runs this with MIROVO_SHOTS set.

#include "app/main/program/Program.h"
#include "peers/api/sample/Pictures.h"
#include "tests/app/support/FakePhotoSource.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/platform/FakePlatform.h"
#include "tests/app/support/service/LoopbackService.h"

namespace mirovo {

namespace {

using peers::sample::Host;

constexpr auto NewPhone = "13912345678";
constexpr auto NickName = "爱提问的周可可和她的两只猫咪 Coco";

/// Whether anything in it is as dark as text.
bool hasInk(const QImage& picture) {
    const QImage grey = picture.convertToFormat(QImage::Format_Grayscale8);
    for (int y = 0; y < grey.height(); ++y)
        if (*std::min_element(grey.scanLine(y), grey.scanLine(y) + grey.width()) < 128)
            return true;
    return false;
}

class Tour : public testing::Test {
protected:
    Tour() {
        // The browser engine is for the pictures; without them a test has no need of its processes.
        if (folder.isEmpty())
            fakeWeb.emplace(webCalls);
        FakePhotoSource::install(imageWithData(*peers::sample::paint(peers::sample::avatarPath(7, true))));
    }

    /// Ends the tour unless that screen shows, and takes its picture.
    void at(
        const QString& screen, const QString& picture, const std::function<bool()>& isDrawn = [] { return true; }) {
        if (user.screenName() != screen)
            throw DriverError(("not at " + screen + ", but at: " + user.texts().join(" | ")).toStdString());
        if (!folder.isEmpty())
            user.shotAtBothWidths(QString("%1/%2-").arg(folder).arg(++pictureCount, 2, 10, QChar('0')) + picture,
                                  isDrawn);
    }

    void typeSmsCode(const QString& phone) {
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(phone));
    }

    /// Its text is there, and set for the present width: none reaches the edge.
    bool isWebPageDrawn() {
        const QImage page = window.visibleViewController()->view().grab().toImage();
        return hasInk(page) && !hasInk(page.copy(page.width() - 10, 0, 10, page.height()));
    }

    void seeTheWelcomePagesAndTabs() {
        at("LaunchVC", "launch");
        ASSERT_TRUE(program.launch());
        for (const char* page : {"welcome-find", "welcome-book", "welcome-meet"}) {
            at("WelcomeVC", page);
            user.swipeLeft();
        }
        user.tap("立即体验");
        at("IndexVC", "home");
        user.tap("发现");
        at("DiscoverVC", "discover");
        user.tap("我的");
        at("AccountVC", "visitor");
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
        at("AccountVC", "member");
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
        user.tap("设置");
        at("SettingsVC", "login-expired");
        user.answer("登录");
        signIn(Host.telephone, "third-secret");
        user.back();
        at("AccountVC", "host");
        EXPECT_TRUE(user.sees(Host.nickName));
        EXPECT_THAT(window.windowTitle().toStdString(), testing::MatchesRegex(R"(Mirovo \([0-9]+\))"));
    }

    const QString folder = qEnvironmentVariable("MIROVO_SHOTS");
    int pictureCount = 0;
    TestClock clock;
    support::LoopbackService service;
    Program program;
    QStringList webCalls;
    std::optional<FakeWebEngine> fakeWeb;
    Window& window = program.window();
    Driver user{window, &clock};
};

TEST_F(Tour, LeadsThroughEveryScreen) {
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

} // namespace

} // namespace mirovo
