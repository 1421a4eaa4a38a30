#include "app/ui/controls/ActivityIndicator.h"

#include "app/base/MainQueue.h"

namespace mirovo {

namespace {

constexpr int Spokes = 12;

} // namespace

ActivityIndicator::ActivityIndicator(QWidget* parent) : View(parent) {
    setFixedSize(20, 20);
}

bool ActivityIndicator::setFormProperty(const FormProperty& property) {
    return property.set("color", this, &ActivityIndicator::setColor) || View::setFormProperty(property);
}

void ActivityIndicator::paintEvent(QPaintEvent*) {
    const double radius = std::min(width(), height()) / 2.0;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect()).center());
    painter.rotate(360.0 * _phase / Spokes);
    painter.setPen(QPen(_color, radius / 6, Qt::SolidLine, Qt::RoundCap));
    for (int spoke = 1; spoke <= Spokes; ++spoke) {
        painter.rotate(360.0 / Spokes);
        painter.setOpacity(0.15 + 0.85 * spoke / Spokes);
        painter.drawLine(QLineF(0, -radius * 0.5, 0, -radius * 0.88));
    }
}

void ActivityIndicator::showEvent(QShowEvent*) {
    _turning = MainQueue::every(80ms, [this] { change(_phase, (_phase + 1) % Spokes); });
}

void ActivityIndicator::hideEvent(QHideEvent*) {
    _turning.dispose();
}

} // namespace mirovo
