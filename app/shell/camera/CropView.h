#pragma once

#include "app/ui/views/Draggable.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A picture behind a frame. A drag moves it and the wheel zooms it, and it always fills the frame.
class CropView : public View, public Draggable {
public:
    using View::View;

    void setImage(const QImage& image);
    /// An empty frame, as at first, is the largest square in the middle.
    void setCropFrame(const QRect& frame);
    void setFrameColor(const QColor& color) { change(_frameColor, color); }
    /// How many times larger than the frame needs the picture may get.
    void setScaleLimit(double limit) { _scaleLimit = std::max(limit, 1.0); }

    /// What lies in the frame, in the picture's own pixels.
    QImage croppedImage() const;

    bool beginDrag(QPointF) override { return !_image.isNull(); }
    void dragBy(QPointF step) override;
    void endDrag(QPointF) override {}

protected:
    void paintEvent(QPaintEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QRectF cropFrame() const;
    /// Points on the screen for each pixel of the picture.
    double scale() const;
    /// The part of the picture in the frame.
    QRectF source() const;

    QImage _image;
    QRect _frame;
    QColor _frameColor = theme::White;
    double _scaleLimit = 1;
    double _zoom = 1;
    /// The pixel in the middle of the frame.
    QPointF _center;
};

} // namespace mirovo
