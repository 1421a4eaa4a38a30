#pragma once

#include "app/shell/account/AccountScreen.h"
#include "app/shell/account/CaptchaField.h"
#include "app/shell/account/SocialAccount.h"

namespace mirovo {

/// Makes an account from a phone number, its SMS code and a password, and goes on to the profile.
class RegisterVC : public AccountScreen {
public:
    /// The new account is bound to `social`, and its profile starts from that one's.
    explicit RegisterVC(const SocialAccount& social = {});

private:
    void viewDidLoad() override;
    void limitFields();
    void touchNext();

    Outlet<TextField> _phoneField{this, "phoneField"};
    Outlet<CaptchaField> _captchaField{this, "captchaField"};
    Outlet<TextField> _passwordField{this, "passwordField"};
    Outlet<Button> _nextBtn{this, "nextBtn"};
    Outlet<Button> _selectBtn{this, "selectBtn"};
    Outlet<Label> _socialHint{this, "socialHint"};
    RegisterAndForgotVM _viewModel;
    QJsonObject _dic;
};

} // namespace mirovo
