#include "app/main/program/NewsBanner.h"

#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/platform/Device.h"
#include "app/ui/containers/NavigationBar.h"
#include "app/ui/containers/NavigationController.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QWindow>

namespace mirovo {

// It takes taps only once it has faded in, so one that was meant for what it covers opens nothing.
NewsBanner::NewsBanner(std::function<void()> onTap)
    : Overlay(ReactionTime), _onTap(std::move(onTap)), _panel(new View(this)),
      _isUserThere(Device::shared().idleTimerDisabled()) {
    _panel->setBackgroundColor(theme::White);
    _panel->setBorderRadius(18);
    _panel->setBorderWidth(1);
    _panel->setBorderColor(theme::Separator);
    auto* row = new QHBoxLayout(_panel);
    row->setContentsMargins(16, 8, 16, 8);
    row->setSpacing(12);
    row->addWidget(new Label("您收到一条消息", theme::font(), theme::PrimaryText));
    row->addWidget(new Label("查看", theme::boldFont(), theme::Accent));
    attach(keyWindow());
    come();
    keyWindow().installEventFilter(this);
    keyWindow().windowHandle()->installEventFilter(this);
    MainQueue::every(this, 1s, [this, secondsLeft = 8]() mutable {
        const bool isInSight = Device::shared().state() == Device::State::Active && !Question::current();
        if (isInSight && _isUserThere && --secondsLeft == 0)
            close();
    });
}

void NewsBanner::come() {
    _place = place();
    setPresence(0);
    appear(true);
    stackUnder(Question::current());
}

// The window draws whenever another screen has come, which may have something else at this place.
bool NewsBanner::eventFilter(QObject* watched, QEvent* event) {
    // The widget also gets input events that Qt makes up when something moves under the pointer.
    _isUserThere |= watched->isWindowType() && event->isInputEvent();
    if (event->type() == QEvent::UpdateRequest && !isLeaving() && place() != _place)
        come();
    return false;
}

void NewsBanner::arrange() {
    _panel->setGeometry({_place, _panel->sizeHint()});
    _panel->setAlpha(presence());
    setMask(_panel->geometry());
}

// In place of the title. Where a search is typed there, it lies below, beside the heading of what can be tapped. A room
// has no bar: below its clock and the guests' faces, the left is free, but for the menu that a host opens there.
QPoint NewsBanner::place() const {
    const ScreenPtr screen = keyWindow().visibleViewController();
    if (!screen || !screen->navigationController())
        return {12, CurrentMeeting::shared().currentService(RoomService::Role::Seller) ? 296 : 150};
    const QSize size = _panel->sizeHint();
    if (screen->navigationBar().findChild<QLineEdit*>())
        return {width() - size.width() - 12, NavigationBar::BarHeight + 6};
    // In a narrow window the buttons at the bar's right may reach as far as the title does.
    int end = width();
    for (const auto* button : screen->navigationBar().findChildren<QAbstractButton*>())
        if (button->isVisible() && button->x() > width() / 2)
            end = std::min(end, button->x());
    return {std::min((width() - size.width()) / 2, end - size.width()), (NavigationBar::BarHeight - size.height()) / 2};
}

void NewsBanner::tapped(QPoint) {
    _onTap();
}

} // namespace mirovo
