#include "app/ui/views/Styled.h"

#include <QGraphicsOpacityEffect>

namespace mirovo {

double Styled::alpha() const {
    const auto* effect = qobject_cast<QGraphicsOpacityEffect*>(_widget.graphicsEffect());
    return effect ? effect->opacity() : 1;
}

void Styled::setAlpha(double alpha) {
    // An effect paints through a buffer of its own, so an opaque view goes without one.
    if (alpha >= 1)
        return _widget.setGraphicsEffect(nullptr);
    if (!_widget.graphicsEffect())
        _widget.setGraphicsEffect(new QGraphicsOpacityEffect);
    static_cast<QGraphicsOpacityEffect*>(_widget.graphicsEffect())->setOpacity(alpha);
}

void Styled::setFontSize(int size) {
    QFont font = _widget.font();
    font.setPixelSize(size);
    _widget.setFont(font);
}

void Styled::setBold(bool bold) {
    QFont font = _widget.font();
    font.setBold(bold);
    _widget.setFont(font);
}

bool Styled::setFormProperty(const FormProperty& property) {
    return property.set("backgroundColor", this, &Styled::setBackgroundColor) ||
           property.set("borderColor", this, &Styled::setBorderColor) ||
           property.set("borderWidth", this, &Styled::setBorderWidth) ||
           property.set("borderRadius", this, &Styled::setBorderRadius) ||
           property.set("alpha", this, &Styled::setAlpha) || property.set("tag", this, &Styled::setTag) ||
           property.set("fontSize", this, &Styled::setFontSize) || property.set("bold", this, &Styled::setBold);
}

double Styled::cornerRadius() const {
    return std::min(_borderRadius, std::min(_widget.width(), _widget.height()) / 2.0);
}

void Styled::fill(QPainter& painter, const QColor& color) const {
    if (color.alpha() == 0)
        return;
    if (_borderRadius <= 0)
        return painter.fillRect(_widget.rect(), color);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawRoundedRect(_widget.rect(), cornerRadius(), cornerRadius());
}

void Styled::paintBorder(QPainter& painter) const {
    if (_borderWidth <= 0)
        return;
    const double half = _borderWidth / 2;
    const double radius = std::max(0.0, cornerRadius() - half);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(_borderColor, _borderWidth));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(_widget.rect()).adjusted(half, half, -half, -half), radius, radius);
}

} // namespace mirovo
