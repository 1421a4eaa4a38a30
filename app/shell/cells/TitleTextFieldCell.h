#pragma once

#include "app/shell/rows/NibCell.h"
#include "app/ui/controls/Label.h"
#include "app/ui/controls/TextField.h"

namespace mirovo {

/// A form's row with a title and a text field; its screen fills it.
class TitleTextFieldCell : public NibCell {
public:
    QString title() const { return titleLabel->text(); }
    void setTitle(const QString& title) { titleLabel->setText(title); }
    QString placeholder() const { return textField->placeholderText(); }
    void setPlaceholder(const QString& placeholder) { textField->setPlaceholderText(placeholder); }
    /// What was last put into the field by code, whatever the user has typed since.
    QString nameText() const { return _nameText; }
    void setNameText(const QString& nameText);

    /// Kept for the screen; the cell doesn't show it.
    QString text;

    Outlet<Label> titleLabel{this, "titleLabel"};
    Outlet<TextField> textField{this, "textField"};
    Outlet<View> lineView{this, "lineView"};

private:
    QString _nameText;
};

} // namespace mirovo
