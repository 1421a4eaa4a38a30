#include "app/main/program/NewsBanner.h"

#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/platform/Device.h"
#include "app/ui/containers/NavigationBar.h"
#include "app/ui/containers/NavigationController.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <QHBoxLayout>
#include <QWindow>

namespace mirovo {

// It takes taps only once it has faded in, so one that was meant for what it covers opens nothing.
NewsBanner::NewsBanner(std::function<void()> onTap)
    : Overlay(ReactionTime), _onTap(std::move(onTap)), _panel(new View(this)),
      _isUserThere(Device::shared().idleTimerDisabled()) {
    _panel->setBackgroundColor(theme::White);
    _panel->setBorderRadius(18);
    auto* row = new QHBoxLayout(_panel);
    row->setContentsMargins(16, 8, 16, 8);
    row->setSpacing(12);
    row->addWidget(new Label("您收到一条消息", theme::font(), theme::PrimaryText));
    row->addWidget(new Label("查看", theme::boldFont(), theme::Accent));
    attach(keyWindow());
    appear(true);
    stackUnder(Question::current());
    keyWindow().windowHandle()->installEventFilter(this);
    MainQueue::every(this, 1s, [this, secondsLeft = 8]() mutable {
        const bool isInSight = Device::shared().state() == Device::State::Active && !Question::current();
        if (isInSight && _isUserThere && --secondsLeft == 0)
            return close();
        // Another screen may have come.
        arrange();
    });
}

bool NewsBanner::eventFilter(QObject*, QEvent* event) {
    _isUserThere |= event->isInputEvent();
    return false;
}

void NewsBanner::arrange() {
    _panel->setGeometry({place(), _panel->sizeHint()});
    _panel->setAlpha(presence());
    setMask(_panel->geometry());
}

// In place of the title, unless a search is typed there. A room has no bar: below its clock and the guests' faces, the
// left is free, but for the menu that a host opens there.
QPoint NewsBanner::place() const {
    const ScreenPtr screen = keyWindow().visibleViewController();
    const QWidget* const field = keyWindow().focusWidget();
    const bool isTypedThere =
        field && field != &keyWindow() && field->mapTo(&keyWindow(), QPoint()).y() < NavigationBar::BarHeight;
    if (!screen || !screen->navigationController() || isTypedThere)
        return {12, CurrentMeeting::shared().currentService(RoomService::Role::Seller) ? 296 : 150};
    const QSize size = _panel->sizeHint();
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
