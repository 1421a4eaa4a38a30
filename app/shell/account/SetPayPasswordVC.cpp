#include "app/shell/account/SetPayPasswordVC.h"

#include "app/shell/routes/Slots.h"

namespace mirovo {

SetPayPasswordVC::SetPayPasswordVC(CaptchaType setPayType, const QString& captcha) {
    setTitle(titleFor(setPayType));
    _viewModel.captcha = captcha;
}

QString SetPayPasswordVC::titleFor(CaptchaType setPayType) {
    return setPayType == CaptchaType::ChangePayPassword ? "修改提现密码" : "设置提现密码";
}

void SetPayPasswordVC::viewDidLoad() {
    _viewModel.password.bind(_setPayPasswordField->textSignal());
    _viewModel.confirmPassword.bind(_repeatPasswordField->textSignal());
    _viewModel.password.signal().distinct().subscribe(bag(), [](const QString& password) {
        if (password.size() > RegisterAndForgotVM::PayPasswordLength)
            HUDUtil::showTextView(nullptr, "最多输入6个字符");
    });
    addSubmitItem("commitBtn", "保存", _viewModel.validSetPayPasswordSignal(), [this] { tochCommit(); });
}

void SetPayPasswordVC::tochCommit() {
    if (requireLogin(*this))
        submit(_viewModel.setupApplyPassword().onError(Alert::reporter("错误提示")), [this] { popToChangedProfile(); });
}

MIROVO_REGISTER(SetPayPasswordVC);

} // namespace mirovo
