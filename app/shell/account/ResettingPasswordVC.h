#pragma once

#include "app/shell/account/AccountScreen.h"
#include "app/shell/account/RegisterAndForgotVM.h"

namespace mirovo {

/// Sets a new login password.
class ResettingPasswordVC : public AccountScreen {
public:
    /// A change, for which the logged-in user gives the old password.
    ResettingPasswordVC() = default;
    /// A reset, with the phone number and the SMS code that the service has confirmed.
    explicit ResettingPasswordVC(std::shared_ptr<RegisterAndForgotVM> viewModel);

private:
    static constexpr int ResetType = 2;
    static constexpr int ChangeType = 4;

    void viewDidLoad() override;
    void showReset();
    void touchComplete();

    Outlet<TextField> _passwordField{this, "passwordField"};
    Outlet<TextField> _confirmField{this, "confirmField"};
    Outlet<TextField> _modifyPasswordField{this, "modifyPasswordField"};
    Outlet<View> _modifyPassWordView{this, "modifyPassWordView"};
    int _type = ChangeType;
    std::shared_ptr<RegisterAndForgotVM> _viewModel = std::make_shared<RegisterAndForgotVM>();
};

} // namespace mirovo
