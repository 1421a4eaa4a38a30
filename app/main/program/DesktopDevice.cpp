#include "app/main/program/DesktopDevice.h"

#include "app/data/ModelCenter.h"

#include <QGuiApplication>
#include <QInputEvent>
#include <QRegularExpression>
#include <QWindow>

namespace mirovo {

DesktopDevice::DesktopDevice(QWidget& window) : _window(window) {
    _bag.add(install(*this));
    window.installEventFilter(this);
    window.windowHandle()->installEventFilter(this);
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] { followWindow(); });
    iconBadgeNumber.changes().subscribe(_bag, [this] { showBadge(); });
    idleTimerDisabled.changes().distinct().subscribe(
        _bag, [this](bool disabled) { disabled ? void(_idleInhibitor.emplace()) : _idleInhibitor.reset(); });
}

// Qt gives the title of the command line to the window system's window alone, and not before that is shown.
void DesktopDevice::showBadge() {
    static const QRegularExpression Badge(R"( \(\d+\)$)");
    const QString shown = _window.windowHandle() ? _window.windowHandle()->title() : QString();
    const QString title = QString(shown.isEmpty() ? _window.windowTitle() : shown).remove(Badge);
    const int count = iconBadgeNumber();
    _window.setWindowTitle(count > 0 ? QString("%1 (%2)").arg(title).arg(count) : title);
}

void DesktopDevice::followWindow() {
    if (_window.isMinimized())
        state = State::Background;
    else
        state = QGuiApplication::applicationState() == Qt::ApplicationActive ? State::Active : State::Inactive;
}

void DesktopDevice::noticeTouch() {
    if (isLongAgo(std::exchange(_lastTouch, MainQueue::now())))
        ModelCenter::sharedCenter().refreshList.execute();
}

// The pointer's way to what it is to press leaves time to load. But it may also cross the window on its way between
// other programs, or have another window taken away above it.
bool DesktopDevice::isTouch(const QEvent& event) const {
    return dynamic_cast<const QInputEvent*>(&event) && event.type() != QEvent::Enter &&
           (event.type() != QEvent::MouseMove || _window.isActiveWindow());
}

bool DesktopDevice::eventFilter(QObject* receiver, QEvent* event) {
    // The widget also gets what Qt makes up when something moves under a resting pointer.
    if (receiver != &_window) {
        if (isTouch(*event))
            noticeTouch();
        return false;
    }
    if (event->type() == QEvent::WindowStateChange)
        followWindow();
    else if (event->type() == QEvent::Show)
        MainQueue::post(this, [this] { showBadge(); });
    return false;
}

} // namespace mirovo
