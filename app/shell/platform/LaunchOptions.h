#pragma once

#include <QJsonObject>

#include <optional>

namespace mirovo {

/// Why the app was started, when it was not simply opened.
struct LaunchOptions {
    /// The payload of the notification that the user tapped.
    std::optional<QJsonObject> remoteNotification = {};
};

} // namespace mirovo
