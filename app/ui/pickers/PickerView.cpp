#include "app/ui/pickers/PickerView.h"

#include "app/ui/forms/Registry.h"

#include <QHBoxLayout>

namespace mirovo {

PickerView::PickerView(QWidget* parent) : View(parent) {
    setFontSize(19);
    setMinimumHeight(160);
    (new QHBoxLayout(this))->setContentsMargins(theme::Margin, 0, theme::Margin, 0);
}

void PickerView::setColumns(const QList<QStringList>& columns) {
    qDeleteAll(std::exchange(_wheels, {}));
    for (const QStringList& titles : columns) {
        auto* wheel = new PickerWheel;
        wheel->setTitles(titles);
        wheel->rowSelected().subscribe(wheel, [this, index = numberOfColumns()](int row) {
            _rowSelected.send({index, row});
        });
        layout()->addWidget(wheel);
        _wheels.push_back(wheel);
    }
}

void PickerView::paintEvent(QPaintEvent* event) {
    View::paintEvent(event);
    constexpr double Band = PickerWheel::RowHeight + 2;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme::Background);
    painter.drawRoundedRect(QRectF(10, (height() - Band) / 2, width() - 20, Band), 7, 7);
}

MIROVO_REGISTER(PickerView);

} // namespace mirovo
