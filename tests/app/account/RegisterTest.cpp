#include "tests/app/account/AccountScreenTest.h"
#include "tests/app/support/FakePhotoSource.h"

namespace mirovo {

namespace {

class Register : public AccountScreenTest {
protected:
    Register() {
        openLogin();
        user.tap("注册账号");
    }
};

TEST_F(Register, LeadsThroughTheProfileBackToTheApp) {
    shot("register");
    fillInRegistration();
    shot("register-filled");
    expectReasonOnExpiry("api/user/register", "nextBtn");
    user.type("captchaField", "0000");
    user.tap("nextBtn");
    EXPECT_THAT(readAlert().toStdString(), testing::MatchesRegex("注册失败\\|验证码.*\\|确认"));

    user.type("captchaField", service.lastSmsCode(FreePhone));
    user.tap("nextBtn");
    EXPECT_FALSE(lastForm("api/user/register").contains("openid"));
    EXPECT_TRUE(center.loginUser());
    EXPECT_THROW(user.back(), DriverError);
    const FakePhotoSource photos(createImageWithColor(Qt::red, {0, 0, 100, 100}));
    user.tap("cameraBtn");
    user.answer("从手机相册选择");
    user.tap("确定");
    user.type("nickField", "阿青");
    user.tap("sexButton");
    user.answer("女");
    user.tap("residenceButton");
    user.answer("确定");
    user.tap("completeBtn");
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_EQ(lastForm("api/user/perfect")["sex"], "0");
    EXPECT_TRUE(acceptsLogin(FreePhone, "secret1"));
}

TEST_F(Register, IsNotLeftForTheSignInWhileTheServiceWorks) {
    fillInRegistration();
    service.misbehave("api/user/register", Fault::hold());
    user.setWaitsForNetwork(false);
    user.tap("nextBtn");
    EXPECT_THROW(user.back(), DriverError);
    service.release();
    user.setWaitsForNetwork(true);
    EXPECT_EQ(user.screenName(), "PerfectInformationVC");
}

TEST_F(Register, NeedsEveryFieldAndTheAgreement) {
    fillInRegistration();
    for (const auto& [field, tooShort, enough] : {std::tuple{"phoneField", "1391234567", FreePhone},
                                                  {"captchaField", "123", "1234"},
                                                  {"passwordField", "12345", "123456"}}) {
        user.type(field, tooShort);
        EXPECT_FALSE(isOn("nextBtn")) << field;
        user.type(field, enough);
        EXPECT_TRUE(isOn("nextBtn")) << field;
    }
    user.tap("selectBtn");
    EXPECT_FALSE(button("selectBtn").isSelected());
    EXPECT_FALSE(isOn("nextBtn"));
    user.tap("selectBtn");
    EXPECT_TRUE(isOn("nextBtn"));

    user.tap("《Mirovo用户协议》");
    EXPECT_THAT(user.texts(),
                ElementsAre("Mirovo用户协议", service.baseUrl().toString() + "weixin/site/agreement?type=app"));
}

TEST_F(Register, RefusesWhatIsTooLongAndSaysSoForThePassword) {
    user.type("phoneField", "139123456789");
    user.type("captchaField", "1234567");
    EXPECT_EQ(user.text("phoneField"), FreePhone);
    EXPECT_EQ(user.find<TextField>("captchaField").text(), "123456");
    EXPECT_FALSE(user.question());
    user.type("passwordField", QString(25, 'x'));
    EXPECT_EQ(readAlert(), "温馨提示|密码长度不能超过20位|好的");
    EXPECT_FALSE(user.question());
    EXPECT_EQ(user.text("passwordField").size(), 20);
}

TEST_F(Register, TheCodeButtonRestsForAMinute) {
    EXPECT_FALSE(isOn("captchaBtn"));
    user.type("phoneField", FreePhone);
    service.misbehave("api/user/sendsms", Fault::hold());
    user.setWaitsForNetwork(false);
    user.tap("获取验证码");
    EXPECT_FALSE(isOn("captchaBtn"));
    service.release();
    user.setWaitsForNetwork(true);
    EXPECT_EQ(user.text("captchaBtn"), "重新发送(60)");

    user.tap("《Mirovo用户协议》");
    user.wait(30s);
    user.back();
    EXPECT_THAT(user.text("captchaBtn").toStdString(), testing::MatchesRegex("重新发送\\((29|30)\\)"));
    user.wait(28s);
    EXPECT_FALSE(isOn("captchaBtn"));
    user.wait(2s);
    user.type("phoneField", "139");
    EXPECT_EQ(user.text("captchaBtn"), "重获验证码");
    EXPECT_FALSE(isOn("captchaBtn"));

    user.type("phoneField", FreePhone);
    user.tap("重获验证码");
    EXPECT_EQ(user.text("captchaBtn"), "重新发送(60)");
    EXPECT_EQ(service.requests("api/user/sendsms").size(), 2);
    // The countdown ends with the screen.
    user.back();
    user.wait(61s);
}

TEST_F(Register, ACodeThatWasNotSentCanBeAskedForAgain) {
    user.type("phoneField", Guest.telephone);
    expectReasonOnExpiry("api/user/sendsms", "captchaBtn");
    user.tap("captchaBtn");
    EXPECT_EQ(readAlert(), "获取验证码失败|该手机号已被注册|好的");
    EXPECT_TRUE(isOn("captchaBtn"));
}

} // namespace

} // namespace mirovo
