#pragma once

#include <QStringList>

namespace mirovo {

/// What whoever installs the app tells it. "api.base_url" is the line "base_url" under "[api]" in the file, unless the
/// environment has MIROVO_API_BASE_URL. Every setting is empty by default.
class Settings {
public:
    /// Of the service's API and its web pages; http or https.
    static constexpr auto ApiBaseUrl = "api.base_url";
    static constexpr auto RtcAppKey = "rtc.app_key";
    /// The real-time cloud's entry, as "sudp:host:9851".
    static constexpr auto RtcServer = "rtc.server";
    /// The room socket's server; by default port 8282 of the API's host.
    static constexpr auto RoomHost = "room.host";
    static constexpr auto RoomPort = "room.port";
    static constexpr auto WeChatAppId = "wechat.app_id";
    static constexpr auto WeChatAppSecret = "wechat.app_secret";
    static constexpr auto WeiboAppKey = "weibo.app_key";
    static constexpr auto WeiboRedirectUri = "weibo.redirect_uri";
    /// In place of the address of WeChat's open platform.
    static constexpr auto WeChatApiUrl = "wechat.api_url";
    /// The address of a program that plays the WeChat and Weibo apps; see `RelayedClients`.
    static constexpr auto SocialClientsUrl = "social.clients_url";
    static constexpr auto PushApiKey = "push.api_key";
    static constexpr auto AnalyticsAppKey = "analytics.app_key";

    static QString value(const QString& key);
    static QStringList keysInFile();

    /// "settings.ini" in `AppFolders::config()`.
    static QString filePath();
    static QByteArray environmentName(const QString& key);
};

} // namespace mirovo
