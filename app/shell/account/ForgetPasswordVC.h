#pragma once

#include "app/shell/account/AccountScreen.h"
#include "app/shell/account/CaptchaField.h"

namespace mirovo {

/// Proves by an SMS code that a phone number is the user's.
class ForgetPasswordVC : public AccountScreen {
public:
    /// For a forgotten password, which the next screen replaces.
    ForgetPasswordVC() = default;
    /// For the new number of a phone change, with the hash that its first step answered.
    explicit ForgetPasswordVC(const QString& forgetHash);

private:
    void viewDidLoad() override;
    void touchNext();

    Outlet<TextField> _phoneField{this, "phoneField"};
    Outlet<CaptchaField> _captchaField{this, "captchaField"};
    Outlet<Label> _hintLabel{this, "hintLabel"};
    bool _changesPhone = false;
    std::shared_ptr<RegisterAndForgotVM> _viewModel = std::make_shared<RegisterAndForgotVM>();
};

} // namespace mirovo
