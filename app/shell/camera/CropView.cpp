#include "app/shell/camera/CropView.h"

#include "app/ui/forms/Registry.h"

#include <QPainterPath>
#include <QWheelEvent>

#include <cmath>

namespace mirovo {

void CropView::setImage(const QImage& image) {
    _zoom = 1;
    _center = QRectF(image.rect()).center();
    change(_image, image);
}

void CropView::setCropFrame(const QRect& frame) {
    change(_frame, frame);
}

QImage CropView::croppedImage() const {
    return _image.isNull()
               ? QImage()
               : _image.copy(QRect(source().topLeft().toPoint(), source().size().toSize().expandedTo({1, 1})) &
                             _image.rect());
}

void CropView::dragBy(QPointF step) {
    change(_center, source().center() - step / scale());
}

void CropView::paintEvent(QPaintEvent*) {
    if (_image.isNull())
        return;
    const QRectF frame = cropFrame();
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRectF(frame.topLeft() - source().topLeft() * scale(), QSizeF(_image.size()) * scale()), _image);

    QPainterPath outside;
    outside.addRect(rect());
    outside.addRect(frame);
    painter.fillPath(outside, QColor(0, 0, 0, 150));
    painter.setPen(_frameColor);
    painter.drawRect(frame.adjusted(0.5, 0.5, -0.5, -0.5));
}

void CropView::wheelEvent(QWheelEvent* event) {
    constexpr double ZoomPerStep = 1.15;
    const double steps = double(event->angleDelta().y()) / int(QWheelEvent::DefaultDeltasPerStep);
    change(_zoom, std::clamp(_zoom * std::pow(ZoomPerStep, steps), 1.0, _scaleLimit));
}

QRectF CropView::cropFrame() const {
    const int side = std::min(width(), height());
    return _frame.isEmpty() ? QRect((width() - side) / 2, (height() - side) / 2, side, side) : _frame;
}

double CropView::scale() const {
    return _zoom * std::max(cropFrame().width() / _image.width(), cropFrame().height() / _image.height());
}

QRectF CropView::source() const {
    const QSizeF size = cropFrame().size() / scale();
    const auto within = [](double middle, double span, int whole) {
        return std::max(0.0, std::min(middle - span / 2, whole - span));
    };
    return {{within(_center.x(), size.width(), _image.width()), within(_center.y(), size.height(), _image.height())},
            size};
}

MIROVO_REGISTER(CropView);

} // namespace mirovo
