#include "app/main/program/DesktopPushService.h"

#include "app/data/ModelCenter.h"
#include "app/data/Service.h"
#include "app/rooms/model/RoomErrors.h"
#include "app/shell/launch/UnreadCounts.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/platform/Device.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <QApplication>

namespace mirovo {

namespace {

constexpr auto ShortestPause = 20s;
/// Without a network.
constexpr auto LongestPause = 5min;
/// For a notice of one sentence.
constexpr auto ReadingTime = 5s;

/// Nobody has asked for the question that has just come, and a finger may be on its way to what it lies over.
void dropTapsOnTheWay() {
    if (const Question* question = Question::current())
        ignoreNextTaps(*question, ReactionTime);
}

/// The notice that the host is on the way, if it shows.
Question* noticeToWait() {
    Question* const front = Question::current();
    return front && front->texts().message == roomError::HostOnTheWay ? front : nullptr;
}

} // namespace

void DesktopPushService::registerChannel(const std::optional<LaunchOptions>&, const QString&) {
    ModelCenter& center = ModelCenter::sharedCenter();
    center.followLoginUser().subscribe(_bag, [this] { forget(); });
    center.unreadMessagesSignal.subscribe(_bag, [this](int unread) { follow(unread); });
    // The meetings have just been looked at, and an answer that is on its way would show the red dots again.
    center.readRedDotSignal.filter([](bool isRead) { return isRead; }).subscribe(_bag, [this] { _request.dispose(); });
    MainQueue::every(_bag, 1s, [this] { look(); });
}

void DesktopPushService::look() {
    if (!ModelCenter::sharedCenter().loginUser())
        return;
    Question* const notice = noticeToWait();
    if (!notice)
        _noticeSince = MainQueue::steadyNow();
    if (CurrentMeeting::shared().hasEntered())
        return forget();
    const bool hasNews = _unread > _known;
    const bool isDue = _request.isDisposed() && MainQueue::steadyNow() >= _nextRequest;
    const bool isUserHere = Device::shared().state() == Device::State::Active;
    // Whoever is told so may wait without a tap, and then the host's call has to take the notice away.
    const bool isWaiting = notice && MainQueue::steadyNow() - _noticeSince >= ReadingTime;
    if (hasNews && isUserHere) {
        if (isWaiting)
            notice->cancel();
        else if (keyWindow().isInterruptible())
            deliver();
        return;
    }
    // An answer may be that the login has expired, which the user would be told at once. Under the notice that matters
    // less than a first count that comes after the host's call, and would take it for old.
    if (isDue && (!isUserHere || notice || keyWindow().isInterruptible()))
        ask();
}

void DesktopPushService::ask() {
    _nextRequest = MainQueue::steadyNow() + _pause;
    _pause = std::min<MainQueue::Duration>(_pause * 2, LongestPause);
    // An expired login has no answer, but asks the user to sign in.
    _request = Service::unreadMessages().onEmpty(&dropTapsOnTheWay).listen([this](Number messages, Number bookings) {
        _unread = messages.toInt();
        UnreadCounts::announce(messages, bookings);
        // Does nothing while the window is active.
        if (_unread > _known)
            QApplication::alert(&keyWindow());
    });
}

void DesktopPushService::deliver() {
    _known = _unread;
    Device::shared().remoteNotifications.send();
    dropTapsOnTheWay();
}

void DesktopPushService::forget() {
    _request.dispose();
    _unread = 0;
    _known = NotCounted;
    _nextRequest = {};
    _pause = ShortestPause;
}

void DesktopPushService::follow(int unread) {
    _pause = ShortestPause;
    _nextRequest = MainQueue::steadyNow();
    // Another request of the app has found news. An answer of our own has to confirm it, and is asked for at once.
    if (unread > _unread && _known != NotCounted)
        return;
    // The user may be reading them just now, and an answer that is on its way would still count them.
    _request.dispose();
    _nextRequest += _pause;
    _unread = unread;
    _known = std::min(_known, unread);
}

} // namespace mirovo
