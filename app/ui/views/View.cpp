#include "app/ui/views/View.h"

#include <QPainterPath>

namespace mirovo {

void View::setBorderRadius(double radius) {
    Styled::setBorderRadius(radius);
    clearMask();
    clipToCorners();
}

void View::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    paintBackground(painter);
    paintBorder(painter);
}

void View::resizeEvent(QResizeEvent*) {
    clipToCorners();
}

void View::clipToCorners() {
    if (borderRadius() <= 0)
        return;
    // A mask has hard edges; a point of slack leaves the smooth edge of the view's own painting whole.
    QPainterPath outline;
    outline.addRoundedRect(QRectF(rect()).adjusted(-1, -1, 1, 1), cornerRadius(), cornerRadius());
    setMask(outline.toFillPolygon().toPolygon());
}

} // namespace mirovo
