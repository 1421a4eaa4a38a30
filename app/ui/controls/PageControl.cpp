#include "app/ui/controls/PageControl.h"

#include "app/ui/forms/Registry.h"

#include <QPainter>

namespace mirovo {

MIROVO_REGISTER(PageControl);

void PageControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int page = 0; page < width() / DotPitch; ++page) {
        painter.setBrush(QColor(255, 255, 255, page == _currentPage ? 255 : 110));
        painter.drawEllipse(QPointF((page + 0.5) * DotPitch, height() / 2.0), 3, 3);
    }
}

} // namespace mirovo
