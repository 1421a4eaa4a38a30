#pragma once

#include "app/shell/rows/NibCell.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

/// The item of a `SingleTitleCell` row.
struct TitleObject {
    QString text;
    QColor color = theme::PrimaryText;
    QFont font = theme::font();
    /// What the row stands for, for its tap action.
    std::any obj = {};
};

/// A text that wraps, and is as high as it needs.
class SingleTitleCell : public NibCell {
public:
    void shouldUpdateCellWithObject(const NINibCellObject& row) override;

    Outlet<Label> titleLabel{this, "titleLabel"};
};

} // namespace mirovo
