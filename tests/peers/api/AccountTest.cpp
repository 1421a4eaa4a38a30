#include "tests/peers/api/Client.h"

#include <gtest/gtest.h>

namespace peers {
namespace {

using namespace std::chrono_literals;

class Account : public testing::Test {
protected:
    QString codeFor(const QString& telephone, const QString& purpose) {
        EXPECT_EQ(visitor.post("user/sendsms", {{"telephone", telephone}, {"type", purpose}}).status, Success);
        return server.lastSmsCode(telephone);
    }

    Client::Answer logIn(const QString& telephone, const QString& password) {
        return visitor.post("user/login", {{"telephone", telephone}, {"password", password}});
    }

    ApiServer server;
    Client visitor{server};
};

TEST_F(Account, RegistersWithAFreshCodeAndKeepsItsSocialAccount) {
    const QString phone = "13912345678";
    const auto signUp = [&](const QString& code) {
        return visitor.post("user/register", {{"telephone", phone},
                                              {"password", "secret"},
                                              {"rep_password", "secret"},
                                              {"code", code},
                                              {"openid", "new"}});
    };
    const auto socialLogIn = [&](const char* type) {
        return visitor.post("connect/login", {{"type", type}, {"openid", "new"}});
    };

    const QString stale = codeFor(phone, "reg");
    server.advance(10min);
    EXPECT_EQ(signUp(stale).tips, "验证码已过期");
    const QString code = codeFor(phone, "reg");
    EXPECT_EQ(signUp("x").tips, "验证码错误");
    const auto user = signUp(code);
    ASSERT_EQ(user.status, Success);

    EXPECT_EQ(signUp(code).tips, "该手机号已被注册");
    EXPECT_EQ(logIn(phone, "secret")["user_id"], user["user_id"]);
    EXPECT_EQ(socialLogIn("0")["user_id"], user["user_id"]);
    EXPECT_EQ(socialLogIn("2").tips, "该账号尚未绑定手机号");
}

TEST_F(Account, ATokenEndsWithLogoutExpiryOrAPasswordChangeElsewhere) {
    Client phone(server);
    phone.adopt(logIn(sample::Guest.telephone, sample::Guest.password));
    const Client other(server, sample::Guest);
    const Client host(server, sample::Host);

    phone.post("user/password",
               {{"password", sample::Guest.password}, {"new_password", "changed"}, {"rep_password", "changed"}});
    EXPECT_EQ(other.get("user/my").status, Expired);
    EXPECT_EQ(logIn(sample::Guest.telephone, sample::Guest.password).tips, "手机号或密码错误");
    EXPECT_EQ(phone.post("user/logout").status, Success);
    EXPECT_EQ(phone.get("user/my").status, Expired);

    const auto seenByOthers = host.get("user/view", {{"id", sample::Guest.id}});
    EXPECT_EQ(seenByOthers.status, Success);
    EXPECT_FALSE(seenByOthers.payload.contains("telephone") || seenByOthers.payload.contains("orlith_pd"));
    server.expireLogins();
    EXPECT_EQ(host.get("user/my").status, Expired);
}

TEST_F(Account, WithdrawsOnlyWhatIsThereAndOnlyWithAPasswordSetAfterTheIdentityCheck) {
    const Client host(server, sample::Host);
    const QString code = codeFor(sample::Host.telephone, "pay_password");
    const Client::Fields change{{"code", code}, {"pay_password", "135790"}, {"rep_pay_password", "135790"}};
    EXPECT_EQ(host.post("user/set_pay_password", change).tips, "请先验证身份");
    host.post("user/update_pay_password", {{"code", code}, {"pay_password", sample::HostPayPassword}});
    EXPECT_EQ(host.post("user/set_pay_password", change).status, Success);

    const double balance = host.get("user/income")["balance"].toDouble();
    const auto withdraw = [&](double sum, const char* password) {
        return host.post(
            "user/withdraw",
            {{"money", QString::number(sum)}, {"pay_type", "1"}, {"pay_password", password}, {"true_name", "林知远"}});
    };
    EXPECT_EQ(withdraw(1, sample::HostPayPassword).tips, "提现密码错误");
    EXPECT_EQ(withdraw(balance + 0.01, "135790").tips, "余额不足");
    EXPECT_EQ(withdraw(19.9, "135790").status, Success);
    EXPECT_DOUBLE_EQ(host.get("user/income")["balance"].toDouble(), balance - 19.9);
}

} // namespace
} // namespace peers
