#include "app/ui/views/Geometry.h"

#include <QApplication>
#include <QLayout>
#include <QPainter>

namespace mirovo {

namespace {

class Pin : public QObject {
public:
    Pin(QWidget& view, QWidget& host) : QObject(&view), _view(view) { host.installEventFilter(this); }

    bool eventFilter(QObject* host, QEvent* event) override {
        if (event->type() == QEvent::Resize && host == _view.parent())
            _view.setGeometry(_view.parentWidget()->rect());
        return false;
    }

private:
    QWidget& _view;
};

// Qt passes a change up one level for each turn of the event loop; a measurement can't wait for that.
void activateLayouts(QWidget& view) {
    for (QObject* child : view.children())
        if (child->isWidgetType())
            activateLayouts(*static_cast<QWidget*>(child));
    if (view.layout())
        view.layout()->activate();
}

} // namespace

void pinToEdges(QWidget& view, QWidget& host) {
    view.setParent(&host);
    new Pin(view, host);
    view.setGeometry(host.rect());
    view.show();
    view.raise();
}

void removeFromSuperview(QWidget& view) {
    view.hide();
    view.deleteLater();
}

int fittingHeight(QWidget& view, int width) {
    activateLayouts(view);
    const int wanted = view.hasHeightForWidth() ? view.heightForWidth(width) : view.sizeHint().height();
    return std::clamp(wanted, view.minimumHeight(), view.maximumHeight());
}

void endEditing(QWidget& view) {
    QWidget* focused = view.window()->focusWidget();
    if (focused && (focused == &view || view.isAncestorOf(focused)))
        focused->clearFocus();
}

double screenScale() {
    return qApp->devicePixelRatio();
}

void drawHairline(QPainter& painter, const QRectF& rect, Qt::Edge edge, const QColor& color) {
    const double thickness = 1 / painter.deviceTransform().m22();
    const double top = edge == Qt::TopEdge ? rect.top() : rect.bottom() - thickness;
    painter.fillRect(QRectF(rect.left(), top, rect.width(), thickness), color);
}

} // namespace mirovo
