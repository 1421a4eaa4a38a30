#include "tests/app/account/AccountScreenTest.h"

namespace mirovo {

namespace {

class IdentityCheck : public AccountScreenTest {
protected:
    void openAs(const peers::sample::Account& account, int modifyType) {
        service.actAs(account);
        root->push(screenFor(route::IdentityCheck{CaptchaType(modifyType)}));
    }
    void savePayPassword(const QString& password) {
        user.type("setPayPasswordField", password);
        user.type("repeatPasswordField", password);
        expectNothingOnExpiry("api/user/set_pay_password", "commitBtn");
        user.tap("commitBtn");
        EXPECT_EQ(user.screenName(), Home);
        EXPECT_EQ(lastForm("api/user/set_pay_password")["pay_password"], password);
    }
    void passForPhoneChange() {
        user.type("loginPasswordField", Guest.password);
        user.type("captchaField", service.lastSmsCode(Guest.telephone));
        expectNothingOnExpiry("api/user/change_telephone_password", "nextBatItem");
        user.tap("nextBatItem");
        EXPECT_TRUE(user.sees("绑定手机号"));
    }
};

TEST_F(IdentityCheck, ThenTheNewPhoneIsProvedAndBound) {
    openAs(Guest, 3);
    EXPECT_TRUE(user.sees("更换手机"));
    EXPECT_EQ(user.text("phoneLabel"), "138****0002");
    EXPECT_FALSE(user.sees("忘记提现密码？"));
    shot("change-phone");
    user.tap("captchaBtn");
    user.type("请输入登录密码", "mistaken");
    user.type("captchaField", "000");
    EXPECT_FALSE(isOn("nextBatItem"));
    user.type("captchaField", "0000");
    user.tap("nextBatItem");
    EXPECT_THAT(readAlert().toStdString(), testing::MatchesRegex("验证码有误\\|验证码.*\\|确认"));
    EXPECT_FALSE(user.question());
    user.type("captchaField", service.lastSmsCode(Guest.telephone));
    user.tap("nextBatItem");
    EXPECT_EQ(readAlert(), "密码有误|手机号或密码错误|确认");
    passForPhoneChange();

    user.type("phoneField", FreePhone);
    enterCode(FreePhone);
    shot("bind-phone");
    expectNothingOnExpiry("api/user/change_telephone", "完成");
    service.misbehave("api/user/change_telephone", Fault::refuse("忙").once());
    user.tap("完成");
    EXPECT_EQ(readAlert(), "修改失败|忙|好的");
    user.tap("完成");
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_TRUE(acceptsLogin(FreePhone, Guest.password));
}

TEST_F(IdentityCheck, IsNotReturnedToFromTheNewPhone) {
    openAs(Guest, 3);
    user.tap("captchaBtn");
    passForPhoneChange();
    user.back();
    EXPECT_EQ(user.screenName(), Home);
}

TEST_F(IdentityCheck, SendsNoCodeOnceTheLoginHasEnded) {
    openAs(Guest, 3);
    EXPECT_TRUE(isOn("captchaBtn"));
    center.setLoginUser(nullptr);
    EXPECT_FALSE(isOn("captchaBtn"));
}

TEST_F(IdentityCheck, ByTheWithdrawalPasswordChangesIt) {
    openAs(Host, 6);
    EXPECT_TRUE(user.sees("修改提现密码"));
    user.type("请输入原提现密码", peers::sample::HostPayPassword);
    enterCode(Host.telephone);
    shot("change-pay-password");
    expectNothingOnExpiry("api/user/update_pay_password", "nextBatItem");
    user.tap("nextBatItem");
    EXPECT_EQ(user.screenName(), "SetPayPasswordVC");
    EXPECT_TRUE(user.sees("修改提现密码"));
    shot("set-pay-password");

    user.type("repeatPasswordField", "1357900");
    EXPECT_FALSE(user.sees("最多输入6个字符"));
    user.press(Qt::Key_Backspace);
    user.type("setPayPasswordField", "1111111");
    EXPECT_TRUE(user.sees("最多输入6个字符"));
    EXPECT_FALSE(isOn("commitBtn"));
    shot("set-pay-password-long");
    user.press(Qt::Key_Backspace);
    user.tap("commitBtn");
    EXPECT_EQ(readAlert(), "错误提示|两次输入的密码不一致|确认");
    savePayPassword("135790");
}

TEST_F(IdentityCheck, ByTheLoginPasswordReplacesAForgottenWithdrawalPassword) {
    openAs(Host, 6);
    user.tap("忘记提现密码？");
    EXPECT_TRUE(user.sees("设置提现密码"));
    EXPECT_FALSE(user.sees("忘记提现密码？"));
    user.type("请输入登录密码", Host.password);
    enterCode(Host.telephone);
    expectNothingOnExpiry("api/user/pay_password", "nextBatItem");
    user.tap("nextBatItem");
    EXPECT_TRUE(user.sees("设置提现密码"));
    savePayPassword("135790");
}

} // namespace

} // namespace mirovo
