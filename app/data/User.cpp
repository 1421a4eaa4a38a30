#include "app/data/User.h"

#include "app/base/UserDefaults.h"
#include "app/data/ModelCenter.h"
#include "app/data/StackAccount.h"
#include "app/data/StoredLogin.h"
#include "app/data/api/Endpoints.h"

namespace mirovo {

namespace {

constexpr auto ShownWelcomeKey = "shownWelcome";

Result<Ref<User>> identified(const Ref<User>& user) {
    if (user->userId().isEmpty() || user->token().isEmpty())
        return Error::serverFault();
    return user;
}

/// The real-time stack gets `typedPassword` where there is one, otherwise the password in the answer.
Signal<Ref<User>> signIn(const api::Payload& answer, const std::optional<QString>& typedPassword = {}) {
    return answer.toModel<User>().tryMap(identified).onValue([typedPassword](const Ref<User>& user) {
        ModelCenter::sharedCenter().setLoginUser(user);
        StackAccount::login(user->orlithId(), typedPassword.value_or(user->orlithPassword()));
        StoredLogin::save(*user);
    });
}

void announceLogin() {
    ModelCenter::sharedCenter().loginSignal.send(true);
}

/// Null for an unknown type, which fails the request.
QString nameOf(CaptchaType type) {
    switch (type) {
    case CaptchaType::Register:
        return "reg";
    case CaptchaType::FindPassword:
        return "find";
    case CaptchaType::ChangePhone:
        return "change_telephone";
    case CaptchaType::SetPayPassword:
    case CaptchaType::ChangePayPassword:
        return "pay_password";
    }
    return {};
}

bool flagOf(const QJsonValue& json) {
    return json == "true" || numberOf(json).toBool();
}

Signal<QJsonValue> setFollowed(const std::weak_ptr<User>& receiver, const QString& userId, bool follow) {
    return api::XKApiFansFocusUser(userId, follow).onValue([receiver, follow] {
        if (const Ref<User> user = receiver.lock())
            user->ifFocus = follow;
    });
}

/// A merge takes any payload, but only an object proves that the login still stands.
api::Payload profileIn(const api::Payload& answer) {
    return answer.tryMap([](const QJsonValue& payload) -> Result<QJsonValue> {
        if (!payload.isObject())
            return Error::serverFault();
        return payload;
    });
}

} // namespace

Fields User::fields() const {
    static constexpr Field Table[] = {
        field<&User::userId>("user_id"),
        field<&User::toUserId>("id"),
        field<&User::telephone>("telephone"),
        field<&User::token>("auth_token"),
        field<&User::orlithId>("orlith_id"),
        field<&User::orlithPassword>("orlith_pd"),
        field<&User::nickName>("nick_name"),
        field<&User::name>("name"),
        field<&User::avatar>("upfile"),
        field<&User::sex>("sex"),
        field<&User::cityId>("city_id"),
        field<&User::city>("city"),
        field<&User::address>("address"),
        field<&User::intro>("intro"),
        field<&User::aboutMe>("about_me"),
        field<&User::sign>("sign"),
        field<&User::idInfo>("id_auth"),
        field<&User::bussinessId>("industry_id"),
        field<&User::bussiness>("industry"),
        field<&User::businessSpecies>("class_id"),
        field<&User::businessName>("class_name"),
        field<&User::role>("position"),
        field<&User::link>("share_url"),
        field<&User::userType>("user_type"),
        field<&User::sellerSuspend>("sell_status"),
        field<&User::suspend>("status"),
        field<&User::loginQty>("first_login"),
        field<&User::havePaypassword>("have_pay_password"),
        field<&User::ifFocus>("if_focus"),
        field<&User::source>("source"),
        field<&User::handleNote>("m_note"),
        field<&User::fansQty>("fans_count"),
        field<&User::focusQty>("focus_count"),
        field<&User::shareQty>("share_count"),
        field<&User::seenQty>("order_count"),
        field<&User::commentQty>("comment_count"),
        field<&User::receivedCommentQty>("received_comment_count"),
        field<&User::topicQty>("topic_count"),
        field<&User::topicUserQty>("topic_user_count"),
        field<&User::incomeQty>("income_count"),
        field<&User::registerTime>("create_time"),
        field<&User::lastLoginTime>("last_login_time"),
        field<&User::suspendTime>("freeze_time"),
        field<&User::sellerApplyTime>("sell_apply_time"),
        field<&User::sellerApproveTime>("sell_approve_time"),
        field<&User::sellerSuspendTime>("sell_freeze_time"),
        field<&User::tags>("tags"),
        field<&User::jobs>("jobs"),
        field<&User::educations>("edus"),
    };
    return Table;
}

Signal<Ref<User>> User::loginWithUsername(const QString& phone, const QString& password, const QString& pushId) {
    return signIn(api::XKApiUserLogin(phone, password, pushId), password).afterValue(announceLogin);
}

Signal<Ref<User>> User::registerWithUsername(const QString& phone, const QString& password, const QString& repassword,
                                             const QString& captcha, const QString& pushId, SocialType thirdType,
                                             const QString& openId) {
    // The service may say no more than that the account is there.
    const auto orLogin = [=](const QJsonValue& payload) {
        const bool hasLogin = !textOf(payload["user_id"]).isEmpty() && !textOf(payload["auth_token"]).isEmpty();
        return hasLogin ? signIn(api::Payload::just(payload)).afterValue(announceLogin)
                        : loginWithUsername(phone, password, pushId);
    };
    return api::XKApiUserRegister(phone, password, repassword, captcha, pushId, thirdType, openId).flatMap(orLogin);
}

Signal<Ref<User>> User::loginWithTheThirdWithType(SocialType type, const QString& openId, const QString& pushId) {
    return signIn(api::XKApiConnectLogin(type, openId, pushId));
}

Signal<bool> User::logout() const {
    const Ref<User>& leaving = ModelCenter::sharedCenter().loginUser();
    return Signal<bool>([leaving, request = api::XKApiUserLogout()](const Sink<bool>& sink) {
        const auto finish = [sink, leaving] {
            sink.complete();
            if (!ModelCenter::sharedCenter().hasNewLoginSince(leaving))
                StackAccount::logout();
        };
        const auto accept = [sink, finish] {
            sink.send(true);
            finish();
        };
        request.feed(sink, accept, finish);
    });
}

bool User::isAuth() {
    return StoredLogin::exists();
}

bool User::isShownWelcome() {
    return UserDefaults::contains(ShownWelcomeKey);
}

void User::setShownWelcome() {
    UserDefaults::setValue(ShownWelcomeKey, true);
}

Signal<bool> User::requestCaptchaWithPhone(const QString& phone, CaptchaType type) {
    return api::XKApiUserSendSms(phone, nameOf(type)).toYes();
}

Signal<bool> User::validateCaptcha(const QString& phone, const QString& captcha) {
    return api::XKApiUserCheckCode(phone, captcha).toYes();
}

Signal<bool> User::resetPasswordWithPhone(const QString& phone, const QString& captcha, const QString& password,
                                          const QString& repassword) {
    return api::XKApiUserRestPassword(phone, captcha, password, repassword).toYes();
}

Signal<bool> User::changePasswordWithOldPassword(const QString& oldPassword, const QString& newPassword,
                                                 const QString& repassword) {
    return api::XKApiUserPassword(oldPassword, newPassword, repassword).toYes();
}

Signal<QString> User::toChangePhoneWithOldPhone(const QString& phone, const QString& password, const QString& captcha) {
    return api::XKApiUserChangeTelephonePassword(phone, password, captcha).at("hash").map(textOf);
}

Signal<bool> User::changePhoneWithNewPhone(const QString& phone, const QString& captcha, const QString& hash) {
    return api::XKApiUserChangeTelephone(phone, captcha, hash).toYes();
}

Signal<bool> User::validateApplyWithPassword(const QString& password, const QString& captcha) {
    return api::XKApiUserPayPassword(password, captcha).toYes();
}

Signal<bool> User::changeApplyPassword(const QString& payPassword, const QString& captcha) {
    return api::XKApiUserUpdatePayPassword(payPassword, captcha).toYes();
}

Signal<bool> User::setupApplyWithCaptcha(const QString& captcha, const QString& password, const QString& repassword) {
    return api::XKApiUserSetPayPassword(captcha, password, repassword).toYes();
}

Signal<bool> User::applyCash(Number amount, Number payType, const QString& payPassword, const QString& trueName,
                             const QString& account) {
    return api::XKApiUserWithdraw(amount, payType, payPassword, trueName, account).toYes();
}

Signal<QJsonObject> User::myIncome() const {
    return api::XKApiUserIncome().toObject();
}

Signal<std::array<bool, 3>> User::checkBindState() {
    return api::XKApiConnectCheck().map([](const QJsonValue& payload) {
        return std::array{flagOf(payload["weixin"]), flagOf(payload["qq"]), flagOf(payload["weibo"])};
    });
}

Signal<bool> User::bindTheThirdWithType(SocialType type, const QString& openId) {
    return api::XKApiConnectBind(type, openId).toYes();
}

Signal<bool> User::unbindTheThirdWithType(SocialType type) {
    return api::XKApiConnectDelete(type).toYes();
}

Signal<Ref<User>> User::myInfo() {
    return profileIn(api::XKApiUserMy()).mergedInto(refTo(this));
}

Signal<Ref<User>> User::userInfo() {
    return profileIn(api::XKApiUserUserInfo()).mergedInto(refTo(this)).afterValue(announceLogin);
}

Signal<Ref<User>> User::updateInfoWithNickName(const QString& nickName, const QString& aboutMe, Number sexType,
                                               const QString& cityId, const QString& businessId,
                                               const QString& idInfo) {
    return api::XKApiUserPerfect(nickName, aboutMe, cityId, idInfo, businessId, sexType)
        .orAnswerOf(api::XKApiUserUserInfo())
        .savedInto(refTo(this));
}

Signal<Ref<User>> User::toBeSellerWithIdInfo(const QString& idInfo, const QString& name, const QString& aboutMe,
                                             Number sexType, const QString& cityId, const QString& businessId) {
    return api::XKApiUserUpdateSeller(idInfo, name, aboutMe, sexType, cityId, businessId)
        .orAnswerOf(api::XKApiUserUserInfo())
        .savedInto(refTo(this));
}

Signal<Ref<User>> User::bindThirdWithUsername(const QString& phone, const QString& password, const QString& pushId,
                                              SocialType thirdType, const QString& openId) {
    return api::XKApiUserBindUser(phone, password, pushId, thirdType, openId).mergedInto(refTo(this));
}

Signal<Ref<User>> User::userDetailWithToUserId(const QString& userId) {
    return api::XKApiUserView(userId).toModel<User>();
}

Signal<bool> User::reportUserWithId(const QString& userId, const QString& content) {
    return api::XKApiUserReport(userId, content).toYes();
}

Signal<bool> User::userReportUser(const QString& userId, const QString& content) {
    return api::XKApiUserReportUser(userId, content).toYes();
}

Signal<Refs<User>> User::followedListWithPageNum(int pageNum) {
    return api::XKApiFansFocus(pageNum).toList<User>();
}

Signal<Refs<User>> User::fansListWithPageNum(int pageNum) {
    return api::XKApiFansMy(pageNum).toList<User>();
}

Signal<bool> User::followUserWithId(const QString& userId, bool follow) {
    return api::XKApiFansFocusUser(userId, follow).toYes();
}

Signal<QJsonValue> User::followUserWithId(const QString& userId) {
    return setFollowed(refTo(this), userId, true);
}

Signal<QJsonValue> User::unFollowUserWithId(const QString& userId) {
    return setFollowed(refTo(this), userId, false);
}

} // namespace mirovo
