#include "app/shell/social/WeChatBridge.h"

#include "app/base/SecretStore.h"
#include "app/data/ModelCenter.h"
#include "app/data/PendingPayments.h"
#include "app/data/User.h"
#include "app/shell/social/SocialService.h"
#include "app/ui/screens/ViewController.h"

#include <QJsonDocument>
#include <QLoggingCategory>
#include <QUuid>

namespace mirovo {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.social", QtWarningMsg)

constexpr auto AccessTokenKey = "access_token";
constexpr auto OpenIdKey = "openid";
constexpr auto RefreshTokenKey = "refresh_token";
constexpr auto SecretKeys = {AccessTokenKey, OpenIdKey, RefreshTokenKey};

Error failure(int code) {
    return {.domain = code == WeChatClass::Cancelled ? "用户取消授权" : "授权失败", .code = code};
}

/// WeChat reports a refusal as JSON too.
Error refusalIn(const QJsonObject& answer) {
    return {.domain = "授权失败", .code = answer["errcode"].toInt(-1)};
}

/// A key that the answer lacks is removed.
void store(const QJsonObject& answer) {
    for (const char* key : SecretKeys)
        SecretStore::setValue(key, answer[key].toString());
}

bool hasTokens(const QJsonObject& answer) {
    return !answer[AccessTokenKey].toString().isEmpty() && !answer[OpenIdKey].toString().isEmpty();
}

bool hasStoredTokens() {
    return !SecretStore::value(AccessTokenKey).isEmpty() && !SecretStore::value(OpenIdKey).isEmpty();
}

void logUserInfo(QJsonObject answer) {
    for (const char* key : {AccessTokenKey, OpenIdKey, RefreshTokenKey, "unionid"})
        if (answer.contains(key))
            answer[key] = "***";
    qCInfo(log, "info%s", QJsonDocument(answer).toJson(QJsonDocument::Compact).constData());
}

Signal<QJsonObject> getUserInfor() {
    return SocialService::getWechatUserInfo(SecretStore::value(AccessTokenKey), SecretStore::value(OpenIdKey))
        .tryMap([](const QJsonObject& user) -> Result<QJsonObject> {
            logUserInfo(user);
            store(user);
            if (user[OpenIdKey].toString().isEmpty())
                return refusalIn(user);
            return user;
        });
}

Signal<QJsonObject> getAccessToken(const WeChatResponse& response) {
    if (response.errCode != 0)
        return Signal<QJsonObject>::fail(failure(response.errCode));
    return SocialService::authorizeFromWechat(response.code).flatMap([](const QJsonObject& tokens) {
        if (!hasTokens(tokens))
            return Signal<QJsonObject>::fail(refusalIn(tokens));
        store(tokens);
        return getUserInfor();
    });
}

Signal<QJsonObject> refreshToken(const Signal<QJsonObject>& otherwise) {
    return SocialService::refreshWechatAccessToken(SecretStore::value(RefreshTokenKey))
        .flatMap([otherwise](const QJsonObject& tokens) {
            store(tokens);
            return hasTokens(tokens) ? getUserInfor() : otherwise;
        });
}

} // namespace

WeChatBridge::WeChatBridge() {
    _bag.add(install(*this));
    // The tokens of a sign-in that broke off would stand for whoever signs in next.
    ModelCenter::sharedCenter().followLoginUser().skip(1).subscribe(_bag, [](const Ref<User>& user) {
        if (!user || hasStoredTokens())
            store({});
    });
}

Signal<QJsonObject> WeChatBridge::sendAuth(const QString& scope, const QString& state, const QString& appId,
                                           ViewController& presenter) {
    const Signal<QJsonObject> asking = authorize(scope, state, appId, presenter);
    return Signal<QJsonObject>([this, asking](const Sink<QJsonObject>& sink) {
        if (const auto replaced = std::exchange(_pending, sink))
            replaced->fail(failure(Cancelled));
        (hasStoredTokens() ? refreshToken(asking) : asking).feed(sink);
    });
}

Signal<QJsonObject> WeChatBridge::authorize(const QString& scope, const QString& state, const QString& appId,
                                            ViewController& presenter) {
    return Signal<QJsonObject>([=, this, &presenter](const Sink<QJsonObject>& sink) {
        if (!isInstalled())
            return WeChatClass::sendAuth(scope, state, appId, presenter).feed(sink);
        // Anyone can open the app with a URL; only the client that was asked knows this state.
        const QString freshState = state + QUuid::createUuid().toString(QUuid::Id128);
        _authorizations.filter([freshState](const WeChatResponse& response) { return response.state == freshState; })
            .first()
            .flatMap(&getAccessToken)
            .feed(sink);
        WeChatClient::shared().authorize(scope, freshState, appId, presenter);
    });
}

bool WeChatBridge::handleOpenURL(const QUrl& url) {
    const std::optional<WeChatResponse> response = WeChatClient::shared().responseIn(url);
    if (!response)
        return false;
    const bool isOutcome =
        response->errCode == WeChatPayResponse::Paid || response->errCode == WeChatPayResponse::Cancelled;
    if (response->kind == WeChatResponse::Kind::Authorization)
        _authorizations.send(*response);
    else if (response->kind == WeChatResponse::Kind::Payment && isOutcome) {
        PendingPayments::answer(response->errCode == WeChatPayResponse::Paid);
        ModelCenter::sharedCenter().weChatPaySuccessSignal.send({response->errCode});
    }
    return true;
}

} // namespace mirovo
