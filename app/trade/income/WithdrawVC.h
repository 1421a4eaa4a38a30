#pragma once

#include "app/shell/text/PriceField.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// Pays part of a host's balance out to their WeChat account, which is bound first if it isn't yet.
class WithdrawVC : public ViewController {
public:
    explicit WithdrawVC(Number balance = {});

private:
    void viewDidLoad() override;
    void viewWillAppear() override;
    QString whatIsWrong() const;
    /// Sends once WeChat is bound.
    Signal<bool> bindWeChatIfNeeded();
    void withdraw();

    Outlet<PriceField> _amountField{this, "amountField"};
    Outlet<Label> _balanceLabel{this, "balanceLabel"};
    Outlet<TextField> _nameField{this, "nameField"};
    Outlet<TextField> _accountField{this, "accountField"};
    Outlet<TextField> _passwordField{this, "passwordField"};
    Outlet<Button> _setPasswordBtn{this, "setPasswordBtn"};
    Number _balance;
};

} // namespace mirovo
