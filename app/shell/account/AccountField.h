#pragma once

#include "app/ui/controls/TextField.h"

namespace mirovo {

/// A row of an account form: an icon and a line of input. The icon lights up while the user types there, and the
/// return key goes on to the next row. In a form: icon.
class AccountField : public TextField {
public:
    AccountField();

    void setIcon(const QImage& icon);
    bool setFormProperty(const FormProperty& property) override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QImage _icon;
    QImage _litIcon;
};

} // namespace mirovo
