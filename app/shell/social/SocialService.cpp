#include "app/shell/social/SocialService.h"

#include "app/base/HttpClient.h"
#include "app/base/Mapper.h"
#include "app/base/Settings.h"
#include "app/ui/Screen.h"

#include <QLoggingCategory>

namespace mirovo {

// The part of SocialService that speaks to WeChat.

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.social", QtWarningMsg)

Signal<QJsonObject> callWeChat(const QString& path, HttpClient::Parameters parameters) {
    const QString configured = Settings::value(Settings::WeChatApiUrl);
    HttpClient client(QUrl(configured.isEmpty() ? "https://api.weixin.qq.com/" : configured));
    client.acceptContentType("text/plain");
    parameters.emplace_back("appid", Settings::value(Settings::WeChatAppId));
    return client.get(path, parameters).map([](const HttpResponse& response) { return response.body.toObject(); });
}

} // namespace

Signal<QJsonObject> SocialService::authorizeFromWechat(const QString& code) {
    return callWeChat(
        "sns/oauth2/access_token",
        {{"code", code}, {"secret", Settings::value(Settings::WeChatAppSecret)}, {"grant_type", "authorization_code"}});
}

Signal<QJsonObject> SocialService::getWechatUserInfo(const QString& accessToken, const QString& openId) {
    return callWeChat("sns/userinfo", {{"access_token", accessToken}, {"openid", openId}});
}

Signal<QJsonObject> SocialService::refreshWechatAccessToken(const QString& refreshToken) {
    return callWeChat("sns/oauth2/refresh_token", {{"grant_type", "refresh_token"}, {"refresh_token", refreshToken}});
}

QString SocialService::jumpToBizPayWithDictionary(const QJsonValue& dictionary) {
    if (!dictionary.isObject())
        return "服务器返回错误，未获取到json对象";
    if (numberOf(dictionary["retcode"]).toInt() != 0) {
        // A refusal without a text must not read as success.
        const QString reason = textOf(dictionary["retmsg"]);
        return reason.isEmpty() ? Error::serverFault().displayText() : reason;
    }
    const WeChatPayRequest request{.partnerId = textOf(dictionary["partnerid"]),
                                   .prepayId = textOf(dictionary["prepayid"]),
                                   .nonceStr = textOf(dictionary["noncestr"]),
                                   .timeStamp = quint32(numberOf(dictionary["timestamp"]).toInt64()),
                                   .package = textOf(dictionary["package"]),
                                   .sign = textOf(dictionary["sign"])};
    WeChatClient::shared().pay(request);
    qCInfo(log, "appid=%s\npartid=%s\nprepayid=%s\nnoncestr=%s\ntimestamp=%u\npackage=%s\nsign=***",
           qUtf8Printable(textOf(dictionary["appid"])), qUtf8Printable(request.partnerId),
           qUtf8Printable(request.prepayId), qUtf8Printable(request.nonceStr), request.timeStamp,
           qUtf8Printable(request.package));
    return "";
}

bool SocialService::requireWeChat() {
    if (WeChatClient::shared().isInstalled())
        return true;
    Alert::show("温馨提示", "您暂未安装微信客户端", "好的");
    return false;
}

} // namespace mirovo
