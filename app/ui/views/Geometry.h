#pragma once

#include <QWidget>

namespace mirovo {

/// Adds `view` to `host`, in front, and keeps it as large as the host.
void pinToEdges(QWidget& view, QWidget& host);

/// Takes a view off the screen at once. It is deleted later, so its own event handlers may ask for this.
void removeFromSuperview(QWidget& view);

/// The height that a view needs at the given width, with every change to its content taken into account.
int fittingHeight(QWidget& view, int width);

/// Takes the keyboard focus away when it lies in `view`.
void endEditing(QWidget& view);

/// Device pixels for each point of the screen.
double screenScale();

/// Paints a line of one device pixel along the top or bottom edge of `rect`.
void drawHairline(QPainter& painter, const QRectF& rect, Qt::Edge edge, const QColor& color);

} // namespace mirovo
