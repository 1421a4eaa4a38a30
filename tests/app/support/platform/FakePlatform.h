#pragma once

#include "app/base/Property.h"
#include "app/shell/meeting/RoomService.h"
#include "app/shell/platform/Analytics.h"
#include "app/shell/platform/ClientApi.h"
#include "app/shell/platform/Device.h"
#include "app/shell/platform/MediaDevices.h"
#include "app/shell/platform/PushService.h"
#include "app/shell/platform/SinaWeiboClass.h"
#include "app/shell/platform/WeChatClass.h"
#include "app/shell/platform/WebEngine.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

/// Installed for as long as it lives; writes down what it is told.
template <class Service>
class Fake : public Service {
public:
    explicit Fake(QStringList& calls) : _calls(calls) {}

protected:
    void note(const QString& call) { _calls << call; }

private:
    QStringList& _calls;
    Disposable _installed = Service::install(*this);
};

struct FakeWeChat : Fake<WeChatClass> {
    using Fake::Fake;

    bool installed = true;
    /// By default the user cancels.
    Signal<QJsonObject> answer = Signal<QJsonObject>::fail({.domain = "用户取消授权", .code = Cancelled});

    void registerApp(const QString& appId) override { note("wechat.register " + appId); }
    bool isInstalled() const override { return installed; }
    Signal<QJsonObject> sendAuth(const QString& scope, const QString& state, const QString&, ViewController&) override {
        note("wechat.auth " + scope + ' ' + state);
        return answer;
    }
    bool handleOpenURL(const QUrl& url) override {
        note("wechat.open " + url.toString());
        return url.scheme() == "wx";
    }
};

struct FakeWeibo : Fake<SinaWeiboClass> {
    using Fake::Fake;

    bool installed = true;
    /// By default the user cancels.
    WeiboAuthorization answer{.code = -1};

    void registerApp(const QString& appKey) override { note("weibo.register " + appKey); }
    bool isInstalled() const override { return installed; }
    Signal<WeiboAuthorization> oAuthSinaWeibolandingWithRedirectURI(const QString&) override {
        note("weibo.auth");
        return Signal<WeiboAuthorization>::just(answer);
    }
    bool handleOpenURL(const QUrl& url) override {
        note("weibo.open " + url.toString());
        return url.scheme() == "wb";
    }
};

struct FakePushService : Fake<PushService> {
    using Fake::Fake;

    void registerChannel(const std::optional<LaunchOptions>&, const QString& key) override {
        note("push.register " + key);
    }
    void handleNotification(const QJsonObject&) override { note("push.notification"); }
    void registerDeviceToken(const QByteArray& token) override { note("push.token " + token); }
    Signal<QJsonObject> bindChannel() override { return Signal<QJsonObject>::just({{"channel_id", "channel-7"}}); }
};

struct FakeAnalytics : Fake<Analytics> {
    using Fake::Fake;

    void setAppVersion(const QString&) override { note("analytics.version"); }
    void start(const QString& appKey) override { note("analytics.start " + appKey); }
};

struct FakeMediaDevices : Fake<MediaDevices> {
    using Fake::Fake;

    Subject<Interruption> interruption;

    void initAudio() override { note("media.audio"); }
    void initVideo() override { note("media.video"); }
    Signal<Interruption> interruptions() const override { return interruption; }
    void setCategoryPlayAndRecord() override { note("media.playAndRecord"); }
    bool overrideOutputToSpeaker(bool) override {
        note("media.speaker");
        return true;
    }
};

struct FakeClientApi : Fake<ClientApi> {
    using Fake::Fake;

    bool starts = true;
    Signal<Unit> loggingOut = Signal<Unit>::empty();

    bool init(const QString& appKey) override {
        note("client.init " + appKey);
        return starts;
    }
    void refresh() override { note("client.refresh"); }
    void initLoginManager() override { note("client.loginManager"); }
    void login(const QString& username, const QString&, const QString&, bool takesOver) override {
        note("client.login " + username + (takesOver ? "" : " unless elsewhere"));
    }
    Signal<Unit> logout() override {
        note("client.logout");
        return loggingOut;
    }
    void setUpWithOption(const LaunchOptions&) override { note("client.options"); }
    void registerDeviceToken(const QByteArray& token) override { note("client.token " + token); }
    void handleRemoteNotifications(const QJsonObject&) override { note("client.notification"); }
};

struct FakeDevice : Fake<Device> {
    using Fake::Fake;

    Subject<QByteArray> tokens;

    Signal<Unit> registerUserNotificationSettings() override {
        note("device.notificationSettings");
        return Signal<Unit>::just({});
    }
    Signal<QByteArray> registerForRemoteNotifications() override { return tokens; }
    void cancelAllLocalNotifications() override { note("device.cancelLocalNotifications"); }
};

/// Its page reads as its address.
struct FakeWebEngine : Fake<WebEngine> {
    using Fake::Fake;

    std::unique_ptr<QWidget> makeView(const QUrl& url) override {
        return std::make_unique<Label>(url.toString(), theme::font(), theme::PrimaryText);
    }
};

/// A meeting that is over when the test sends `left`.
struct FakeRoomService : RoomService {
    int exitCount = 0;
    Subject<> left;
    Property<QString> status;

    Signal<Unit> exitRoom() override {
        ++exitCount;
        return left.first();
    }
    Signal<QString> statusNotice() const override { return status.signal(); }
};

/// A device that has everything, with one list of all that it was told, in order.
struct FakePlatform {
    QStringList calls;
    FakeWeChat weChat{calls};
    FakeWeibo weibo{calls};
    FakePushService push{calls};
    FakeAnalytics analytics{calls};
    FakeMediaDevices media{calls};
    FakeClientApi client{calls};
    FakeDevice device{calls};
    FakeWebEngine web{calls};
};

} // namespace mirovo
