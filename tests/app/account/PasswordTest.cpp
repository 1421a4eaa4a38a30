#include "app/base/HttpClient.h"
#include "tests/app/account/AccountScreenTest.h"

namespace mirovo {

namespace {

class Password : public AccountScreenTest {
protected:
    void fillInChange(const QString& oldPassword) {
        user.type("请输入旧密码", oldPassword);
        user.type("请输入新密码", "brand-new");
        user.type("请再次输入新密码", "brand");
        EXPECT_FALSE(isOn("completeBtn"));
        user.paste("modifyPasswordField", "-new");
    }
    void openChange() {
        service.actAs(Guest);
        root->push(loadScreen("ResettingPasswordVC"));
    }
    /// Leaves the request with the service, unanswered.
    void submitHeldChange() {
        openChange();
        fillInChange(Guest.password);
        service.misbehave("api/user/password", Fault::hold());
        user.setWaitsForNetwork(false);
        user.tap("completeBtn");
        user.waitUntil([&] { return !service.requests("api/user/password").empty(); }, "the request");
    }
};

TEST_F(Password, AForgottenOneIsResetWithAnSmsCode) {
    openLogin();
    user.type("phoneTextField", Guest.telephone);
    user.type("passwordTextField", "mistaken");
    user.tap("忘记密码？");
    EXPECT_TRUE(user.sees("验证手机"));
    shot("forget");
    user.type("phoneField", Guest.telephone);
    user.tap("captchaBtn");
    user.type("captchaField", "1234567");
    EXPECT_FALSE(isOn("下一步"));
    user.type("captchaField", "0000");
    user.tap("下一步");
    EXPECT_THAT(readAlert().toStdString(), testing::MatchesRegex("验证失败\\|验证码.*\\|好的"));
    user.type("captchaField", service.lastSmsCode(Guest.telephone));
    expectReasonOnExpiry("api/user/check_code", "下一步");
    user.tap("下一步");

    shot("reset");
    EXPECT_THROW(user.find("modifyPasswordField"), DriverError);
    user.type("输入6-20位字符密码", "brand-new");
    user.type("重复密码", "brand");
    EXPECT_FALSE(isOn("completeBtn"));
    EXPECT_EQ(button("completeBtn").titleColor(), QColor("#BBBBBB"));
    user.paste("confirmField", "-ne");
    user.tap("completeBtn");
    EXPECT_EQ(readAlert(), "重置密码错误|两次输入的密码不一致|确认");
    user.paste("confirmField", "w");
    expectReasonOnExpiry("api/user/rest_password", "completeBtn");
    user.tap("completeBtn");
    EXPECT_EQ(user.screenName(), "LoginVC");
    EXPECT_EQ(user.text("passwordTextField"), "密码");
    EXPECT_FALSE(isOn("loginBtn"));
    user.type("passwordTextField", "brand-new");
    user.tap("loginBtn");
    EXPECT_EQ(user.screenName(), Home);
}

TEST_F(Password, AChangeEndsTheLoginOnlyWhenItWasMade) {
    openChange();
    shot("change-password");
    fillInChange("mistaken");
    user.tap("completeBtn");
    EXPECT_EQ(readAlert(), "修改密码错误|原密码错误|确认");
    user.type("passwordField", Guest.password);
    expectNothingOnExpiry("api/user/password", "completeBtn");
    EXPECT_THAT(service.stackCalls, IsEmpty());

    user.tap("completeBtn");
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_THAT(service.stackCalls, ElementsAre("logout"));
    EXPECT_TRUE(acceptsLogin(Guest.telephone, "brand-new"));
}

// The overlay leaves the navigation bar free.
TEST_F(Password, TheBarSendsOnceAndMayBeLeftWhileTheServiceWorks) {
    submitHeldChange();
    user.tap("completeBtn");
    EXPECT_TRUE(user.isLoading());
    EXPECT_EQ(requestsInFlight(), 1);

    user.back();
    service.release();
    user.setWaitsForNetwork(true);
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_FALSE(user.isLoading());
    EXPECT_THAT(service.stackCalls, ElementsAre("logout"));
}

TEST_F(Password, AChangeThatIsAnsweredLateDoesNotEndTheNextLogin) {
    submitHeldChange();
    user.back();
    service.actAs(Guest);
    service.release();
    user.setWaitsForNetwork(true);
    user.settle();
    EXPECT_THAT(service.requests("api/user/logout"), IsEmpty());
    EXPECT_THAT(service.stackCalls, IsEmpty());
}

TEST_F(Password, AScreenThatWasLeftWaitsForItsAnswerUntilTheWindowCloses) {
    submitHeldChange();
    const std::weak_ptr<ViewController> screen = root->navigationController()->topViewController();
    user.back();
    EXPECT_FALSE(screen.expired());
}

} // namespace

} // namespace mirovo
