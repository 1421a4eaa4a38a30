#pragma once

#include "peers/api/Reply.h"
#include "peers/api/Request.h"
#include "peers/api/store/Store.h"

#include <QJsonObject>

#include <optional>

namespace peers {

/// Plays the WeChat and Weibo apps and WeChat's OAuth addresses, all below `Root`. The app relays each request here,
/// shows the question that comes back, and posts the user's choice; the answer to that is the URL that opens the app.
/// A payment counts at the service from the moment that the user confirms it here.
class SocialStandIn {
public:
    static constexpr auto Root = "social/";

    /// The addresses of avatars begin with `baseUrl`.
    SocialStandIn(Store& store, QString baseUrl) : _store(store), _baseUrl(std::move(baseUrl)) {}

    /// None for a request that is not for the stand-in.
    std::optional<Reply> answer(const Request& request);

private:
    using Arguments = QMap<QString, QString>;

    std::optional<QJsonObject> asWeChat(const QString& step, const Arguments& arguments);
    std::optional<QJsonObject> asWeChatPlatform(const QString& step, const Arguments& arguments);
    std::optional<QJsonObject> asWeibo(const QString& step, const Arguments& arguments);
    QJsonObject askToPay(const QString& prepayId) const;
    QJsonObject tokensFor(const QString& openId);
    /// A new secret that stands for an account.
    static QString issue(QMap<QString, QString>& secrets, const QString& accountId);

    Store& _store;
    QString _baseUrl;
    // From each secret to its account.
    QMap<QString, QString> _codes;
    QMap<QString, QString> _accessTokens;
    QMap<QString, QString> _refreshTokens;
};

} // namespace peers
