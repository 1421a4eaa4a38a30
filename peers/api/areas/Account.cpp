#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

constexpr int ShortestPassword = 6;

User* ownerOf(Call& call, const QString& telephone) {
    return call.store.users.first(is(&User::telephone, telephone));
}

User* ownerOf(Call& call, Social social, const QString& openId) {
    return call.store.users.first(
        [&](const User& user) { return user.openIds.contains(social) && user.openIds.at(social) == openId; });
}

User& registeredUser(Call& call) {
    User* user = ownerOf(call, call.text("telephone"));
    require(user, "该手机号尚未注册");
    return *user;
}

QString freeTelephone(Call& call) {
    const QString telephone = call.text("telephone");
    require(telephone.size() == 11 && telephone.startsWith('1') && telephone.toULongLong() != 0, "手机号格式不正确");
    require(!ownerOf(call, telephone), "该手机号已被注册");
    return telephone;
}

QString newPassword(Call& call, const QString& key) {
    const QString password = call.text(key);
    require(password.size() >= ShortestPassword, "密码不能少于6位");
    require(password == call.text("rep_password"), "两次输入的密码不一致");
    return password;
}

User& userByPassword(Call& call) {
    User* user = ownerOf(call, call.text("telephone"));
    require(user && user->password == call.text("password"), "手机号或密码错误");
    return *user;
}

void useCode(Call& call, const QString& telephone, const QString& purpose) {
    call.checkCode(telephone, purpose);
    call.store.codes.remove(telephone);
}

/// Registration leaves the type out for WeChat.
Social socialType(Call& call) {
    return call.has("type") ? Social(call.integer("type", 0, 2)) : Social::WeChat;
}

/// The social account of the request, which must belong to nobody but `user`.
std::pair<Social, QString> freeOpenId(Call& call, const User* user) {
    const std::pair account{socialType(call), call.text("openid")};
    const User* owner = ownerOf(call, account.first, account.second);
    require(!owner || owner == user, "该账号已绑定其他用户");
    return account;
}

void bindOpenId(Call& call, User& user) {
    const auto [social, openId] = freeOpenId(call, &user);
    user.openIds[social] = openId;
}

QJsonObject signIn(Call& call, User& user) {
    const bool first = std::exchange(user.lastLoginAt, call.store.now) == 0;
    return call.view.account(user) + QJsonObject{{"auth_token", user.issueToken()}, {"first_login", int(first)}};
}

QJsonObject logIn(Call& call) {
    return signIn(call, userByPassword(call));
}

QJsonObject logOut(Call& call) {
    call.me().tokens.erase(call.request.query["auth_token"]);
    return {};
}

QJsonObject registerUser(Call& call) {
    User user{.telephone = freeTelephone(call),
              .password = newPassword(call, "password"),
              .realTimePassword = randomHex(8),
              .createdAt = call.store.now};
    if (call.has("openid"))
        bindOpenId(call, user);
    useCode(call, user.telephone, "reg");
    return signIn(call, call.store.users.add(user));
}

QJsonObject sendSms(Call& call) {
    const QString purpose = call.text("type");
    require(QStringList{"reg", "find", "change_telephone", "pay_password"}.contains(purpose), "验证码类型错误");
    const QString telephone = purpose == "reg" ? freeTelephone(call) : registeredUser(call).telephone;
    const Sms sms{telephone, randomDigits(6), purpose, call.store.now};
    call.store.codes.insert(telephone, sms);
    call.store.outbox.push_back(sms);
    return {};
}

/// Leaves the code valid: the step that it was sent for comes next.
QJsonObject checkCode(Call& call) {
    call.checkCode(call.text("telephone"));
    return {};
}

QJsonObject resetPassword(Call& call) {
    User& user = registeredUser(call);
    const QString password = newPassword(call, "password");
    useCode(call, user.telephone, "find");
    user.password = password;
    user.tokens.clear();
    return {};
}

QJsonObject changePassword(Call& call) {
    require(call.me().password == call.text("password"), "原密码错误");
    call.me().password = newPassword(call, "new_password");
    call.me().tokens = {call.request.query["auth_token"]};
    return {};
}

QJsonObject beginPhoneChange(Call& call) {
    require(&userByPassword(call) == &call.me(), "手机号或密码错误");
    useCode(call, call.me().telephone, "change_telephone");
    call.me().phoneChangeHash = randomHex(16);
    return {{"hash", call.me().phoneChangeHash}};
}

QJsonObject changePhone(Call& call) {
    require(call.me().phoneChangeHash == call.text("hash"), "请先验证原手机号");
    const QString telephone = freeTelephone(call);
    useCode(call, telephone, "reg");
    call.me().telephone = telephone;
    call.me().phoneChangeHash.clear();
    return {};
}

QJsonObject bindAndLogIn(Call& call) {
    User& user = userByPassword(call);
    bindOpenId(call, user);
    return signIn(call, user);
}

QJsonObject socialLogIn(Call& call) {
    User* user = ownerOf(call, socialType(call), call.text("openid"));
    require(user, "该账号尚未绑定手机号");
    return signIn(call, *user);
}

QJsonObject bindings(Call& call) {
    const auto bound = [&](Social social) { return int(call.me().openIds.contains(social)); };
    return {{"weixin", bound(Social::WeChat)}, {"qq", bound(Social::QQ)}, {"weibo", bound(Social::Weibo)}};
}

QJsonObject bind(Call& call) {
    bindOpenId(call, call.me());
    return {};
}

QJsonObject unbind(Call& call) {
    require(call.me().openIds.erase(socialType(call)), "尚未绑定该账号");
    return {};
}

} // namespace

Endpoints accountEndpoints() {
    return {
        {Method::Post, "api/user/login", Access::Open, logIn},
        {Method::Post, "api/user/logout", Access::Member, logOut},
        {Method::Post, "api/user/register", Access::Open, registerUser},
        {Method::Post, "api/user/sendsms", Access::Open, sendSms},
        {Method::Post, "api/user/check_code", Access::Open, checkCode},
        {Method::Post, "api/user/rest_password", Access::Open, resetPassword},
        {Method::Post, "api/user/password", Access::Member, changePassword},
        {Method::Post, "api/user/change_telephone_password", Access::Member, beginPhoneChange},
        {Method::Post, "api/user/change_telephone", Access::Member, changePhone},
        {Method::Post, "api/user/bind_user", Access::Open, bindAndLogIn},
        {Method::Post, "api/connect/login", Access::Open, socialLogIn},
        {Method::Post, "api/connect/check", Access::Member, bindings},
        {Method::Post, "api/connect/bind", Access::Member, bind},
        {Method::Post, "api/connect/delete", Access::Member, unbind},
    };
}

} // namespace peers
