#pragma once

#include "app/shell/rows/NibCell.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

/// A title with a detail and an arrow. Its item is a QVariantMap: "kTitle"; "kText", where " " is no detail; and
/// "kType", where anything but 0 draws a line below. The row titled "手机" shows its number masked.
class SettingsCell : public NibCell {
public:
    void shouldUpdateCellWithObject(const NINibCellObject& row) override;

    Outlet<Label> titleLabel{this, "titleLabel"};
    Outlet<Label> detialLabel{this, "detialLabel"};
    Outlet<View> lineLabel{this, "lineLabel"};
};

} // namespace mirovo
