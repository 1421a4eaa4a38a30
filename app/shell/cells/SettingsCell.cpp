#include "app/shell/cells/SettingsCell.h"

#include "app/shell/text/StringUtil.h"

namespace mirovo {

void SettingsCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    const auto& item = row.info<QVariantMap>();
    const QString title = item["kTitle"].toString();
    const QString detail = item["kText"].toString();
    titleLabel->setText(title);
    detialLabel->setText(title == "手机" ? StringUtil::phoneConvert(detail) : detail);
    detialLabel->setVisible(detail != " ");
    lineLabel->setVisible(item["kType"].toInt() != 0);
}

MIROVO_REGISTER(SettingsCell);

} // namespace mirovo
