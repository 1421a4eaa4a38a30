#pragma once

#include <QRect>
#include <QStringList>
#include <QWidget>

namespace mirovo {

/// What a person sees in a window.
namespace sight {

/// The widgets in `root` that aren't hidden, in reading order. Some may be scrolled out of sight.
QList<QWidget*> widgetsIn(QWidget& root);
/// The part of a widget that its ancestors don't cut off, in the window.
QRect visibleRect(const QWidget& widget);
QStringList textsOf(const QWidget& widget);
QStringList textsIn(QWidget& root);
/// The widgets that show `target` or have it as their name; controls come before labels.
QList<QWidget*> matches(QWidget& root, const QString& target);
/// Why a finger can't reach the widget; empty when it can.
QString obstacle(const QWidget& widget);

} // namespace sight

} // namespace mirovo
