#include "app/main/program/DesktopDevice.h"

#include <QEvent>

namespace mirovo {

DesktopDevice::DesktopDevice(QWidget& window) {
    _bag.add(install(*this));
    window.installEventFilter(this);
    iconBadgeNumber.changes().subscribe(_bag, [&window, title = window.windowTitle()](int count) {
        window.setWindowTitle(count > 0 ? QString("%1 (%2)").arg(title).arg(count) : title);
    });
}

bool DesktopDevice::eventFilter(QObject* window, QEvent* event) {
    if (event->type() == QEvent::WindowStateChange)
        state = static_cast<QWidget*>(window)->isMinimized() ? State::Background : State::Active;
    return false;
}

} // namespace mirovo
