#include "app/shell/launch/RemoteNotifications.h"

#include "app/base/Mapper.h"
#include "app/base/Settings.h"
#include "app/data/ModelCenter.h"
#include "app/shell/launch/UnreadCounts.h"
#include "app/shell/platform/ClientApi.h"
#include "app/shell/platform/Device.h"
#include "app/shell/platform/PushService.h"
#include "app/ui/overlays/Alert.h"

namespace mirovo {

namespace {

/// The "qid_type" of a notice that the home tab's red dots stand for.
constexpr int BookingNotice = 1;

} // namespace

void RemoteNotifications::start(const std::optional<LaunchOptions>& options) {
    Device& device = Device::shared();
    device.remoteNotifications.subscribe(_bag, [this](const QJsonObject& payload) { didReceive(payload); });
    device.localNotifications.subscribe(_bag, [] { Device::shared().cancelAllLocalNotifications(); });
    device.registerUserNotificationSettings().subscribe(_bag, [this] { registerDevice(); });

    PushService::shared().registerChannel(options, Settings::value(Settings::PushApiKey));
    if (!options)
        return;
    if (options->remoteNotification)
        PushService::shared().handleNotification(*options->remoteNotification);
    ClientApi::shared().setUpWithOption(*options);
}

void RemoteNotifications::registerDevice() {
    Device::shared().registerForRemoteNotifications().subscribe(
        _bag, [this](const QByteArray& token) { didRegister(token); },
        [](const Error& error) { qWarning("failed to get token,error:%s", qUtf8Printable(error.domain)); });
}

void RemoteNotifications::didRegister(const QByteArray& token) {
    ClientApi::shared().registerDeviceToken(token);
    PushService::shared().registerDeviceToken(token);
    PushService::shared().bindChannel().subscribe(
        _bag, [](const QJsonObject& result) { ModelCenter::sharedCenter().channelId = textOf(result["channel_id"]); });
}

void RemoteNotifications::didReceive(const QJsonObject& payload) {
    ClientApi::shared().handleRemoteNotifications(payload);
    if (const Device::State state = Device::shared().state(); state == Device::State::Active)
        Alert::confirm("您收到一条消息", "是否去查看", "否", "是").subscribe(_bag, [this] { _followed.send(); });
    else if (state == Device::State::Inactive)
        _followed.send();

    if (!ModelCenter::sharedCenter().loginUser())
        return;
    if (numberOf(payload["qid_type"]).toInt() == BookingNotice)
        ModelCenter::sharedCenter().readRedDotSignal.send(false);
    _unread.refreshMessages();
}

} // namespace mirovo
