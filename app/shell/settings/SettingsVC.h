#pragma once

#include "app/data/User.h"
#include "app/shell/bases/LoadingTableViewController.h"

namespace mirovo {

/// The account's settings: phone, passwords, the bound social accounts, the information pages, and the way out.
/// It loads a map from the name of each row to what its `SettingsCell` shows.
class SettingsVC : public LoadingTableViewController<QVariantMap> {
private:
    void viewDidLoad() override;
    void viewWillFirstAppear() override;
    LoadingCommand createCommand() override;
    TableModelPtr configDataSourceWithObject(const QVariantMap& rowData) override;
    double heightForHeaderInSection(int section) override;

    QVariantMap rowData() const;
    bool isBound(SocialType type) const { return _bindings && (*_bindings)[int(type)]; }
    void initCheckBindStatus();

    void touchWeibo();
    void touchWechat();
    void bindTheThirdWitnOpenId(const QString& openId, SocialType type);
    void askToUnbind(SocialType type, const QString& name);
    void changeBinding(const Signal<bool>& change, const QString& failureTitle);
    void logout();

    /// Until the service has said which accounts are bound, no row shows a detail.
    std::optional<std::array<bool, 3>> _bindings;
    Disposable _bindingCheck;
};

} // namespace mirovo
