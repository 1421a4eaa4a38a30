#include "app/shell/account/RegisterVC.h"

#include "app/shell/account/PerfectInformationVC.h"
#include "app/shell/platform/WebViewController.h"

namespace mirovo {

namespace {

constexpr int LongestPassword = 20;

} // namespace

RegisterVC::RegisterVC(const SocialAccount& social) : _dic(social.userDic) {
    _viewModel.type = social.type;
    _viewModel.openId = social.openId;
    _viewModel.selectNum = true;
    action("touchNext:", &RegisterVC::touchNext);
    action("selectAction:", [this] { _viewModel.selectNum = !_viewModel.selectNum(); });
    action("touchEULA:",
           [this] { push(WebViewController::servicePage("weixin/site/agreement?type=app", "Mirovo用户协议")); });
}

void RegisterVC::viewDidLoad() {
    limitFields();
    _socialHint->setVisible(!_viewModel.openId.isEmpty());
    _viewModel.phone.bind(_phoneField->textSignal());
    _captchaField->bind(_viewModel, CaptchaType::Register);
    _viewModel.password.bind(_passwordField->textSignal());
    _viewModel.selectNum.signal().subscribe(bag(), [this](bool agreed) { _selectBtn->setSelected(agreed); });
    bindSubmitButton(*_nextBtn, _viewModel.validNextButtonSignal());
    keepAboveKeyboard(*_selectBtn);
}

void RegisterVC::limitFields() {
    _phoneField->setLengthLimit(RegisterAndForgotVM::PhoneLength);
    _captchaField->setLengthLimit(RegisterAndForgotVM::LongestCaptcha);
    _passwordField->setShouldChange([](const QString& proposed) {
        const bool fits = proposed.size() <= LongestPassword;
        if (!fits)
            Alert::show("温馨提示", "密码长度不能超过20位", "好的");
        return fits;
    });
}

void RegisterVC::touchNext() {
    // At the call's end, by when the app has heard of the login.
    const auto completeProfile = [this] { push(loadFromNibFile<PerfectInformationVC>(_dic)); };
    // Who went back meanwhile would stand before the sign-in, logged in, and never be asked for a profile.
    submit(_viewModel.registerUser().onError(Alert::reporter("注册失败")).onSuccess(completeProfile), {}, Cover::Page);
}

MIROVO_REGISTER(RegisterVC);

} // namespace mirovo
