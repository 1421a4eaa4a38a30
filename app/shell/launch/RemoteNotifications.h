#pragma once

#include "app/base/Subject.h"
#include "app/shell/platform/LaunchOptions.h"

namespace mirovo {

class UnreadCounts;

/// Registers the device for pushes, and receives them.
class RemoteNotifications {
public:
    explicit RemoteNotifications(UnreadCounts& unread) : _unread(unread) {}

    void start(const std::optional<LaunchOptions>& options);
    /// The user wants to see the message that a push was about.
    Signal<Unit> followed() const { return _followed; }

private:
    void registerDevice();
    void didRegister(const QByteArray& token);
    void didReceive(const QJsonObject& payload);

    UnreadCounts& _unread;
    Subject<> _followed;
    DisposeBag _bag;
};

} // namespace mirovo
