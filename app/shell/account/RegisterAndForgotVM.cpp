#include "app/shell/account/RegisterAndForgotVM.h"

#include "app/base/Combine.h"
#include "app/data/ModelCenter.h"

#include <limits>

namespace mirovo {

namespace {

constexpr int ShortestCaptcha = 4;
constexpr int ShortestPassword = 6;

Signal<bool> hasLength(const Property<QString>& field, int least, int most) {
    return field.signal().map([=](const QString& text) { return text.size() >= least && text.size() <= most; });
}

Signal<bool> isPassword(const Property<QString>& field) {
    return hasLength(field, ShortestPassword, std::numeric_limits<int>::max());
}

Signal<bool> isPayPassword(const Property<QString>& field) {
    return hasLength(field, RegisterAndForgotVM::PayPasswordLength, RegisterAndForgotVM::PayPasswordLength);
}

} // namespace

Signal<bool> RegisterAndForgotVM::validPhoneSignal() const {
    return hasLength(phone, PhoneLength, PhoneLength);
}

Signal<bool> RegisterAndForgotVM::validCaptchaSignal() const {
    return hasLength(captcha, ShortestCaptcha, LongestCaptcha);
}

Signal<bool> RegisterAndForgotVM::validLoginButtonSignal() const {
    return allOf(validPhoneSignal(), isPassword(password));
}

Signal<bool> RegisterAndForgotVM::validNextButtonSignal() const {
    return allOf(validPhoneSignal(), validCaptchaSignal(), isPassword(password), selectNum.signal());
}

Signal<bool> RegisterAndForgotVM::validForgetPasswordSignal() const {
    return allOf(validPhoneSignal(), validCaptchaSignal());
}

Signal<bool> RegisterAndForgotVM::validPayPasswordNextSignal() const {
    return allOf(validCaptchaSignal(), isPassword(password));
}

Signal<bool> RegisterAndForgotVM::validResettingPasswordButtonSignal() const {
    return allOf(isPassword(password), isPassword(confirmPassword));
}

Signal<bool> RegisterAndForgotVM::validModifyPasswordButtonSignal() const {
    return allOf(isPassword(password), isPassword(confirmPassword), isPassword(modifyPassword));
}

Signal<bool> RegisterAndForgotVM::validSetPayPasswordSignal() const {
    return allOf(isPayPassword(password), isPayPassword(confirmPassword));
}

Signal<bool> RegisterAndForgotVM::validCaptchaButtonSignalWithCountdown(const Signal<bool>& countingDown) const {
    return allOf(validPhoneSignal(), !countingDown.startWith(false));
}

Signal<bool> RegisterAndForgotVM::sendCaptcha(CaptchaType captchaType) const {
    return User::requestCaptchaWithPhone(phone(), captchaType);
}

Signal<Ref<User>> RegisterAndForgotVM::login() const {
    return User::loginWithUsername(phone(), password(), ModelCenter::sharedCenter().channelId());
}

Signal<Ref<User>> RegisterAndForgotVM::registerUser() const {
    return User::registerWithUsername(phone(), password(), password(), captcha(),
                                      ModelCenter::sharedCenter().channelId(), type, openId);
}

Signal<bool> RegisterAndForgotVM::validateCaptcha() const {
    return User::validateCaptcha(phone(), captcha());
}

Signal<bool> RegisterAndForgotVM::resetPassword() const {
    return User::resetPasswordWithPhone(phone(), captcha(), password(), confirmPassword());
}

Signal<bool> RegisterAndForgotVM::changePasswordWithOldPassword() const {
    return User::changePasswordWithOldPassword(password(), confirmPassword(), modifyPassword());
}

Signal<QString> RegisterAndForgotVM::validatePhoneCaptcha() const {
    return User::toChangePhoneWithOldPhone(phone(), password(), captcha());
}

Signal<bool> RegisterAndForgotVM::changePhone() const {
    return User::changePhoneWithNewPhone(phone(), captcha(), phoneHash);
}

Signal<bool> RegisterAndForgotVM::validatePayPassword() const {
    return User::validateApplyWithPassword(password(), captcha());
}

Signal<bool> RegisterAndForgotVM::changePayPassword() const {
    return User::changeApplyPassword(password(), captcha());
}

Signal<bool> RegisterAndForgotVM::setupApplyPassword() const {
    return User::setupApplyWithCaptcha(captcha(), password(), confirmPassword());
}

} // namespace mirovo
