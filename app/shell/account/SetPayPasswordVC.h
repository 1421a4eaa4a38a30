#pragma once

#include "app/shell/account/AccountScreen.h"
#include "app/shell/account/RegisterAndForgotVM.h"

namespace mirovo {

/// Takes the new withdrawal password twice, and saves it with the SMS code of the identity check before it.
class SetPayPasswordVC : public AccountScreen {
public:
    explicit SetPayPasswordVC(CaptchaType setPayType = CaptchaType::SetPayPassword, const QString& captcha = {});

    static QString titleFor(CaptchaType setPayType);

private:
    void viewDidLoad() override;
    void tochCommit();

    Outlet<TextField> _setPayPasswordField{this, "setPayPasswordField"};
    Outlet<TextField> _repeatPasswordField{this, "repeatPasswordField"};
    RegisterAndForgotVM _viewModel;
};

} // namespace mirovo
