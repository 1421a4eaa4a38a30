#pragma once

#include "app/shell/rows/NibCell.h"
#include "app/ui/controls/ImageView.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

// Cells that show their form as it is, unless their screen fills them.

/// A gap of one point.
class EmptyCell : public NibCell {
public:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 1; }
};

/// A text in the middle: the row that logs out.
class TextCenterCell : public NibCell {
public:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 44; }

    Outlet<Label> titleLabel{this, "titleLabel"};
};

/// A title, with a note and an arrow at the right.
class IndicatorSectionCell : public NibCell {
public:
    Outlet<Label> titleLabel{this, "titleLabel"};
    Outlet<Label> accessoryLabel{this, "accessoryLabel"};
    Outlet<ImageView> accessoryImageView{this, "accessoryImageView"};
};

/// A title behind an icon.
class PictureSectionCell : public NibCell {
public:
    Outlet<ImageView> iconView{this, "iconView"};
    Outlet<Label> titleLabel{this, "titleLabel"};
};

} // namespace mirovo
