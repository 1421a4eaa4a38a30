#include "app/main/program/DesktopDevice.h"

#include "app/base/MainQueue.h"

#include <QEvent>
#include <QRegularExpression>
#include <QWindow>

namespace mirovo {

DesktopDevice::DesktopDevice(QWidget& window) : _window(window) {
    _bag.add(install(*this));
    window.installEventFilter(this);
    iconBadgeNumber.changes().subscribe(_bag, [this] { showBadge(); });
}

// Qt gives the title of the command line to the window system's window alone, and not before that is shown.
void DesktopDevice::showBadge() {
    static const QRegularExpression Badge(R"( \(\d+\)$)");
    const QString shown = _window.windowHandle() ? _window.windowHandle()->title() : QString();
    const QString title = QString(shown.isEmpty() ? _window.windowTitle() : shown).remove(Badge);
    const int count = iconBadgeNumber();
    _window.setWindowTitle(count > 0 ? QString("%1 (%2)").arg(title).arg(count) : title);
}

bool DesktopDevice::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::WindowStateChange)
        state = _window.isMinimized() ? State::Background : State::Active;
    else if (event->type() == QEvent::Show)
        MainQueue::post(this, [this] { showBadge(); });
    return false;
}

} // namespace mirovo
