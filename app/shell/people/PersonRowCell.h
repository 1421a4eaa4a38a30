#pragma once

#include "app/data/User.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

/// What the rows that show one person share: an avatar, a name with the host badge, one line about them, and a button
/// that is hidden unless the row has a use for it.
class PersonRowCell : public ItemCell<User> {
public:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 63; }

protected:
    QString loadNibName() const override { return "PersonRowCell"; }
    void awakeFromNib() override;
    void showPerson(const User& user, const QString& name, const QString& detail,
                    const QString& placeholder = "item_avatar_default");

    /// Lets taps through to the row, unless a subclass says otherwise.
    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Button> _actionBtn{this, "actionBtn"};

private:
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _detailLabel{this, "detailLabel"};
    Outlet<ImageView> _vipImage{this, "vipImage"};
};

} // namespace mirovo
