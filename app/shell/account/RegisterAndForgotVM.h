#pragma once

#include "app/data/User.h"

namespace mirovo {

/// What is typed into an account form, whether that is enough to send, and the requests that send it.
/// Only lengths are tested here; whether two passwords match is for the service to say.
class RegisterAndForgotVM {
public:
    Property<QString> phone;
    Property<QString> captcha;
    /// The first, second and third password field of a screen.
    Property<QString> password;
    Property<QString> confirmPassword;
    Property<QString> modifyPassword;
    /// Whether the user agreement is accepted.
    Property<bool> selectNum;

    /// The social account that a registration binds, if `openId` isn't empty.
    SocialType type = {};
    QString openId;
    /// What the first step of a phone change answered.
    QString phoneHash;

    static constexpr int PhoneLength = 11;
    static constexpr int LongestCaptcha = 6;
    static constexpr int PayPasswordLength = 6;

    // Each answers at once, and again after every change.
    Signal<bool> validLoginButtonSignal() const;
    Signal<bool> validNextButtonSignal() const;
    Signal<bool> validForgetPasswordSignal() const;
    Signal<bool> validPayPasswordNextSignal() const;
    Signal<bool> validResettingPasswordButtonSignal() const;
    Signal<bool> validModifyPasswordButtonSignal() const;
    Signal<bool> validSetPayPasswordSignal() const;
    Signal<bool> validCaptchaButtonSignalWithCountdown(const Signal<bool>& countingDown) const;

    // Each takes the values as they are now, and sends them when it is subscribed to.
    Signal<bool> sendCaptcha(CaptchaType captchaType) const;
    Signal<Ref<User>> login() const;
    Signal<Ref<User>> registerUser() const;
    Signal<bool> validateCaptcha() const;
    Signal<bool> resetPassword() const;
    Signal<bool> changePasswordWithOldPassword() const;
    /// Delivers the `phoneHash` for `changePhone`.
    Signal<QString> validatePhoneCaptcha() const;
    Signal<bool> changePhone() const;
    Signal<bool> validatePayPassword() const;
    Signal<bool> changePayPassword() const;
    Signal<bool> setupApplyPassword() const;

private:
    Signal<bool> validPhoneSignal() const;
    Signal<bool> validCaptchaSignal() const;
};

} // namespace mirovo
