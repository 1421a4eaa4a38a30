#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/LaunchOptions.h"
#include "app/shell/platform/Replaceable.h"

namespace mirovo {

/// The provider through which the service reaches this device.
class PushService : public Replaceable<PushService> {
public:
    /// In production mode, without actions, category or debugging.
    virtual void registerChannel(const std::optional<LaunchOptions>&, const QString& /*apiKey*/) {}
    virtual void handleNotification(const QJsonObject& /*payload*/) {}
    virtual void registerDeviceToken(const QByteArray& /*token*/) {}
    /// The result has the "channel_id".
    virtual Signal<QJsonObject> bindChannel() { return Signal<QJsonObject>::empty(); }
};

} // namespace mirovo
