#include "app/ui/tables/TableViewCell.h"

namespace mirovo {

TableViewCell::TableViewCell(QWidget* parent) : FormView(parent) {
    setBackgroundColor(theme::White);
}

void TableViewCell::setSeparator(const QColor& color, int inset) {
    _separatorInset = inset;
    change(_separatorColor, color);
}

void TableViewCell::paintEvent(QPaintEvent* event) {
    FormView::paintEvent(event);
    QPainter painter(this);
    if (_highlighted && _highlights)
        fill(painter, theme::Highlight);
    drawHairline(painter, rect().adjusted(_separatorInset, 0, 0, 0), Qt::BottomEdge, _separatorColor);
}

MIROVO_REGISTER(TableViewCell);

} // namespace mirovo
