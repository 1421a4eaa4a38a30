#include "app/shell/account/ForgetPasswordVC.h"
#include "app/shell/account/SetPayPasswordVC.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/text/StringUtil.h"

namespace mirovo {

namespace {

/// The check of identity, by a password and an SMS code, before the phone number or the withdrawal password changes.
class ModifyPhoneVC : public AccountScreen {
public:
    using Route = route::IdentityCheck;

    explicit ModifyPhoneVC(const Route& route) : _modifyType(route.modifyType) {
        action("touchPayPassword:", [this] { push(screenFor(Route{CaptchaType::SetPayPassword})); });
    }

private:
    void viewDidLoad() override {
        // The next steps go with it.
        leaveWithUser(*this);
        if (_modifyType != CaptchaType::ChangePhone)
            setTitle(SetPayPasswordVC::titleFor(_modifyType));
        if (_modifyType == CaptchaType::ChangePayPassword)
            _loginPasswordField->setPlaceholderText("请输入原提现密码");
        else
            _forgetPayPasswordBtn->hide();

        _viewModel.phone.bind(ModelCenter::sharedCenter().followLoginUser(&User::telephone));
        _viewModel.phone.signal().subscribe(
            bag(), [this](const QString& phone) { _phoneLabel->setText(StringUtil::phoneConvert(phone)); });
        _viewModel.password.bind(_loginPasswordField->textSignal());
        _captchaField->bind(_viewModel, _modifyType);
        addSubmitItem("nextBatItem", "下一步", _viewModel.validPayPasswordNextSignal(), [this] { touchNextBtn(); });
    }

    void touchNextBtn() {
        if (!requireLogin(*this))
            return;
        const auto thenPassword = [this] { return checkPassword().onError(Alert::reporter("密码有误")); };
        submit(_viewModel.validateCaptcha().onError(Alert::reporter("验证码有误")).flatMap(thenPassword),
               [this](const ScreenPtr& next) { push(next); });
    }

    /// Delivers the screen that makes the change.
    Signal<ScreenPtr> checkPassword() const {
        if (_modifyType == CaptchaType::ChangePhone)
            return _viewModel.validatePhoneCaptcha().map(
                [](const QString& hash) -> ScreenPtr { return loadFromNibFile<ForgetPasswordVC>(hash); });
        const Signal<bool> check = _modifyType == CaptchaType::ChangePayPassword ? _viewModel.changePayPassword()
                                                                                 : _viewModel.validatePayPassword();
        return check.map(
            [this]() -> ScreenPtr { return loadFromNibFile<SetPayPasswordVC>(_modifyType, _viewModel.captcha()); });
    }

    Outlet<Label> _phoneLabel{this, "phoneLabel"};
    Outlet<TextField> _loginPasswordField{this, "loginPasswordField"};
    Outlet<CaptchaField> _captchaField{this, "captchaField"};
    Outlet<Button> _forgetPayPasswordBtn{this, "forgetPayPasswordBtn"};
    CaptchaType _modifyType;
    RegisterAndForgotVM _viewModel;
};

MIROVO_REGISTER(ModifyPhoneVC);

} // namespace

} // namespace mirovo
