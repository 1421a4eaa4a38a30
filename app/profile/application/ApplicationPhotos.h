#pragma once

#include "app/profile/application/SellerVM.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The applicant's avatar; a tap on it runs `sellerUploadIconSignal`.
class SellerHeadView : public FormView {
public:
    SellerHeadView();

    void setPhoto(const SellerVM::Photo& photo);
    void setEditable(bool editable) { _iconButton->setEnabled(editable); }
    void hideHint() { _iconLabel->hide(); }

private:
    Outlet<Button> _iconButton{this, "iconButton"};
    Outlet<Label> _iconLabel{this, "iconLabel"};
};

/// The two sides of the identity card and the portrait, each with the button that shows an example.
class IdentityCardTableViewCell : public NibCell {
public:
    /// What its row holds.
    struct Photos {
        std::array<SellerVM::Photo, 3> photos;
        bool isEditable;
    };

    IdentityCardTableViewCell();

private:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 331; }
    void shouldUpdateCellWithObject(const NINibCellObject& row) override;

    Outlets<Button> _photoButtons{this, "photoButtons"};
};

} // namespace mirovo
