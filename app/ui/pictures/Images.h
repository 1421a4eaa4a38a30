#pragma once

#include <QColor>
#include <QImage>
#include <QPainter>

namespace mirovo {

// A picture is a QImage whose device pixel ratio is its scale; sizes here are points.

/// The picture `name`.svg, from whichever of the app's folders holds it; a null image when none does.
QImage imageNamed(const QString& name);

/// Decodes JPEG, PNG or GIF, turned upright, and shrunk to 4096 pixels a side if it is larger. A null image for
/// anything else, and for one that would take too much memory or time even so.
QImage imageWithData(const QByteArray& bytes);
QByteArray pngData(const QImage& image);

QImage createImageWithColor(const QColor& color, const QRect& rect);
/// The shape of `image` in one colour.
QImage tinted(const QImage& image, const QColor& color);

/// The image scaled, up or down, to the largest size of its shape that fits.
QImage resizeWithinWidth(const QImage& image, double width, double height);
QImage resizeWithinWidth(const QImage& image, double width);
QImage resizeWithinHeight(const QImage& image, double height);

/// `Stretch` fills by drawing out the middle of the picture, so that its corners and edges keep their shape.
enum class ContentMode { AspectFill, AspectFit, ScaleToFill, Center, Stretch };

/// Paints `image` into `rect`, clipped to it and to round corners. The scaled copy is kept for the next frame.
void drawImage(QPainter& painter, const QRect& rect, const QImage& image, ContentMode mode, double radius = 0);

} // namespace mirovo
