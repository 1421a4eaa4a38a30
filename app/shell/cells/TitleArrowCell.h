#pragma once

#include "app/shell/rows/NibCell.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

/// A form's row with a title, a chosen value and an arrow; its screen fills it.
class TitleArrowCell : public NibCell {
public:
    QString title() const { return titleLabel->text(); }
    void setTitle(const QString& title) { titleLabel->setText(title); }
    QString subtitle() const { return valueLabel->text(); }
    void setSubtitle(const QString& subtitle) { valueLabel->setText(subtitle); }
    /// The present value, then every new one.
    Signal<QString> textSignal() const { return valueLabel->textSignal(); }

    Outlet<Label> titleLabel{this, "titleLabel"};
    Outlet<Label> valueLabel{this, "valueLabel"};
    Outlet<View> lineView{this, "lineView"};
};

} // namespace mirovo
