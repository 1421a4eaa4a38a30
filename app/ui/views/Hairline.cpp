#include "app/ui/views/Hairline.h"

namespace mirovo {

Hairline::Hairline(QWidget* parent) : View(parent) {
    setFixedHeight(1);
    setBackgroundColor(theme::Separator);
}

void Hairline::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawHairline(painter, rect(), Qt::BottomEdge, backgroundColor());
}

} // namespace mirovo
