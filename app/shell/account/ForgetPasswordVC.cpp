#include "app/shell/account/ForgetPasswordVC.h"

#include "app/shell/account/ResettingPasswordVC.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

ForgetPasswordVC::ForgetPasswordVC(const QString& forgetHash) : _changesPhone(true) {
    _viewModel->phoneHash = forgetHash;
}

void ForgetPasswordVC::viewDidLoad() {
    if (_changesPhone) {
        setTitle("绑定手机号");
        _hintLabel->setText("请输入新的手机号，完成后用它登录");
    }
    // The step before a phone change has used its code up, so there is no going back to it.
    navigationBar().setLeftButton({}, "icn_back", [this] { popToRoot(); }).setObjectName("backButton");

    _viewModel->phone.bind(_phoneField->textSignal());
    // A new number has no account yet, just as at a registration.
    _captchaField->bind(*_viewModel, _changesPhone ? CaptchaType::Register : CaptchaType::FindPassword);
    addSubmitItem("nextBarBtn", _changesPhone ? "完成" : "下一步", _viewModel->validForgetPasswordSignal(), [this] {
        touchNext();
    }).setTitleColor(QColor::fromRgbF(1, 1, 1, 0.6f), Button::Disabled);
    liftOnSmallScreen(*_phoneField);
}

void ForgetPasswordVC::touchNext() {
    if (!_changesPhone)
        return submit(_viewModel->validateCaptcha().onError(Alert::reporter("验证失败", "好的")),
                      [this] { push(loadFromNibFile<ResettingPasswordVC>(_viewModel)); });
    if (requireLogin(*this))
        submit(_viewModel->changePhone().onError(Alert::reporter("修改失败", "好的")),
               [this] { popToChangedProfile(); });
}

MIROVO_REGISTER(ForgetPasswordVC);

} // namespace mirovo
