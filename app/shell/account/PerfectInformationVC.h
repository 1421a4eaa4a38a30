#pragma once

#include "app/shell/account/AccountScreen.h"
#include "app/shell/account/PerfectInformationVM.h"

namespace mirovo {

/// Asks the logged-in user for what their profile lacks of an avatar, a nickname, a sex and a city. It lies in a
/// presented navigation controller and has no way back: it takes that away when the profile is saved, or when the login
/// has ended.
class PerfectInformationVC : public AccountScreen {
public:
    /// `userDic` is that of the `SocialAccount` with which the user has registered, if any.
    explicit PerfectInformationVC(QJsonObject userDic = {});

private:
    void viewDidLoad() override;
    void viewWillAppear() override;
    void bindViewModel();
    void prefill();

    void touchPushHead();
    void uploadAvatar(const QImage& photo);

    void touchSexSelect();
    void touchCitySelect();
    void touchComplete();

    Outlet<TextField> _nickField{this, "nickField"};
    Outlet<Label> _sexLabel{this, "sexLabel"};
    Outlet<Label> _cityLabel{this, "cityLabel"};
    Outlet<Button> _cameraBtn{this, "cameraBtn"};
    Outlet<Label> _missingLabel{this, "missingLabel"};
    Outlet<Button> _completeBtn{this, "completeBtn"};
    PerfectInformationVM _viewModel;
    QJsonObject _userDic;
    /// A social account's picture that is still on its way must not replace it.
    Subject<> _photoChosen;
};

} // namespace mirovo
