#include "app/shell/cells/SingleTitleCell.h"

namespace mirovo {

void SingleTitleCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    const auto& title = row.info<TitleObject>();
    titleLabel->setText(title.text);
    titleLabel->setTextColor(title.color);
    titleLabel->setFont(title.font);
}

MIROVO_REGISTER(SingleTitleCell);

} // namespace mirovo
