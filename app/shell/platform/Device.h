#pragma once

#include "app/base/MainQueue.h"
#include "app/base/Property.h"
#include "app/shell/platform/Replaceable.h"

#include <QJsonObject>
#include <QUrl>

namespace mirovo {

/// The system that the app runs on: where the app stands in it, and what it delivers to the app.
class Device : public Replaceable<Device> {
public:
    /// Inactive: it shows, but the user is elsewhere, as when opening a notification.
    enum class State { Active, Inactive, Background };

    /// Whether the user has been away since then for so long that what shows may be out of date. It goes by the date,
    /// since the steady time stands still while the machine sleeps; a date that was set back counts as well.
    static bool isLongAgo(const QDateTime& time) { return std::abs(time.secsTo(MainQueue::now())) > 10 * 60; }

    Property<State> state{State::Active};
    Property<int> iconBadgeNumber;
    /// Asks for the display to stay on, however long nobody touches it.
    Property<bool> idleTimerDisabled;

    Subject<QJsonObject> remoteNotifications;
    Subject<> localNotifications;
    /// What other apps answer with.
    Subject<QUrl> openedUrls;

    /// For badge, sound and alert; sends when the user has been asked.
    virtual Signal<Unit> registerUserNotificationSettings() { return Signal<Unit>::empty(); }
    /// Sends the device's token, and every later one.
    virtual Signal<QByteArray> registerForRemoteNotifications() { return Signal<QByteArray>::empty(); }
    virtual void cancelAllLocalNotifications() {}
};

} // namespace mirovo
