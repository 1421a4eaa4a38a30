#include "app/shell/cells/TitleTextFieldCell.h"

namespace mirovo {

void TitleTextFieldCell::setNameText(const QString& nameText) {
    _nameText = nameText;
    textField->setText(nameText);
}

MIROVO_REGISTER(TitleTextFieldCell);

} // namespace mirovo
