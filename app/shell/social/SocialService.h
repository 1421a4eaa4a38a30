#pragma once

#include "app/base/Model.h"
#include "app/base/Signal.h"
#include "app/shell/social/WeChatClient.h"

#include <QJsonObject>

#include <variant>

namespace mirovo {

class Activity;
class Topic;
class User;

/// The app's one share sheet, WeChat's OAuth calls, and the hand-off of a payment to WeChat.
class SocialService {
public:
    /// What a report is about.
    using Reported = std::variant<Ref<Topic>, Ref<Activity>, Ref<User>>;

    /// Shows the share sheet. The page gets the app's logo as its thumbnail.
    /// `edit` adds the entries with which the owner of a topic edits or deletes it.
    static void shareWithlink(const QString& link, const QString& title, const Reported& data, bool edit = false);
    static QString uuid();
    static void copy(const QString& text);

    // Each delivers WeChat's answer, which may be a refusal.
    static Signal<QJsonObject> authorizeFromWechat(const QString& code);
    static Signal<QJsonObject> getWechatUserInfo(const QString& accessToken, const QString& openId);
    static Signal<QJsonObject> refreshWechatAccessToken(const QString& refreshToken);

    /// Hands the service's payment request to WeChat, whose answer comes on `weChatPaySuccessSignal`. Returns why
    /// nothing was handed over, or else the empty text.
    static QString jumpToBizPayWithDictionary(const QJsonValue& dictionary);
    /// Whether WeChat is on this device; if not, the user is told.
    static bool requireWeChat();
};

} // namespace mirovo
