#include "app/shell/account/ResettingPasswordVC.h"

#include "app/shell/routes/Slots.h"

namespace mirovo {

ResettingPasswordVC::ResettingPasswordVC(std::shared_ptr<RegisterAndForgotVM> viewModel)
    : _type(ResetType), _viewModel(std::move(viewModel)) {}

void ResettingPasswordVC::viewDidLoad() {
    _type == ResetType ? showReset() : leaveWithUser(*this);
    _viewModel->password.bind(_passwordField->textSignal());
    _viewModel->confirmPassword.bind(_confirmField->textSignal());
    _viewModel->modifyPassword.bind(_modifyPasswordField->textSignal());
    const Signal<bool> valid = _type == ResetType ? _viewModel->validResettingPasswordButtonSignal()
                                                  : _viewModel->validModifyPasswordButtonSignal();
    addSubmitItem("completeBtn", "完成", valid, [this] { touchComplete(); });
    liftOnSmallScreen(*_passwordField);
}

void ResettingPasswordVC::showReset() {
    setTitle("重置密码");
    _passwordField->setPlaceholderText("输入6-20位字符密码");
    _confirmField->setPlaceholderText("重复密码");
    _modifyPassWordView->hide();
}

void ResettingPasswordVC::touchComplete() {
    if (_type == ResetType)
        return submit(_viewModel->resetPassword().onError(Alert::reporter("重置密码错误")), [this] { popToRoot(); });
    if (!requireLogin(*this))
        return;
    submit(_viewModel->changePasswordWithOldPassword().onError(Alert::reporter("修改密码错误")), [this] {
        // The stored login stays: the next request finds it expired, and the app then asks for the new password.
        if (const Ref<User> user = ModelCenter::sharedCenter().loginUser())
            user->logout().start();
        popToRoot();
    });
}

MIROVO_REGISTER(ResettingPasswordVC);

} // namespace mirovo
