#include "peers/api/social/SocialStandIn.h"

#include "peers/api/sample/Pictures.h"
#include "peers/api/sample/Sample.h"
#include "peers/api/store/Lifecycle.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QUrl>

namespace peers {

namespace {

struct SocialAccount {
    QString id;
    QString nickName;
    bool isFemale;
    int avatar;
};

const std::vector<SocialAccount> WeChatAccounts{{sample::GuestWeChatOpenId, sample::Guest.nickName, true, 102},
                                                {"wechat-host", sample::Host.nickName, false, 101},
                                                {"wechat-newcomer", "新朋友", true, 7}};
const std::vector<SocialAccount> WeiboAccounts{{sample::HostWeiboOpenId, sample::Host.nickName, false, 101},
                                               {"weibo-newcomer", "新朋友", true, 7}};

const SocialAccount* accountWithId(const std::vector<SocialAccount>& accounts, const QString& id) {
    const auto found = std::ranges::find(accounts, id, &SocialAccount::id);
    return found == accounts.end() ? nullptr : &*found;
}

QString encoded(const QString& text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text));
}

QJsonObject choice(const QString& title, const QString& path) {
    return {{"title", title}, {"path", path}};
}

/// The path of a choice that only makes the client answer with `url`.
QString answering(const QString& url) {
    return "answer?url=" + encoded(url);
}

QJsonObject opening(const QString& url) {
    return {{"open", url}};
}

QJsonObject question(const QString& client, const QString& message, const QJsonArray& choices,
                     const QString& cancelUrl) {
    return {{"title", QString("模拟%1：这不是真的%1，仅供试用").arg(client)},
            {"message", message},
            {"choices", choices},
            {"cancel", answering(cancelUrl)}};
}

QJsonArray accountChoices(const std::vector<SocialAccount>& accounts, const QString& path) {
    QJsonArray choices;
    for (const SocialAccount& account : accounts)
        choices << choice(QString("以“%1”授权").arg(account.nickName), path + "account=" + account.id);
    return choices;
}

QJsonObject platformError(int code, const QString& text) {
    return {{"errcode", code}, {"errmsg", text}};
}

} // namespace

std::optional<Reply> SocialStandIn::answer(const Request& request) {
    if (!request.path.startsWith(Root))
        return {};
    const QString party = request.path.section('/', 1, 1);
    const QString step = request.path.section('/', 2);
    Arguments arguments = request.query;
    arguments.insert(request.form);

    std::optional<QJsonObject> json;
    if (party == "answer")
        json = opening(arguments["url"]);
    else if (party == "wechat")
        json = asWeChat(step, arguments);
    else if (party == "sns")
        json = asWeChatPlatform(step, arguments);
    else if (party == "weibo")
        json = asWeibo(step, arguments);
    if (!json)
        return Reply{.status = 404, .type = "text/plain", .body = "Not Found"};
    // WeChat's platform labels its JSON as plain text.
    return Reply{.type = party == "sns" ? "text/plain" : "application/json", .body = QJsonDocument(*json).toJson()};
}

std::optional<QJsonObject> SocialStandIn::asWeChat(const QString& step, const Arguments& arguments) {
    const QString state = "state=" + encoded(arguments["state"]);
    const QString authorized = "mirovo-wechat://auth?" + state;
    if (step == "auth") {
        QJsonArray choices = accountChoices(WeChatAccounts, "wechat/grant?" + state + '&');
        choices << choice("拒绝", answering(authorized + "&errcode=-4"));
        return question("微信", "Mirovo申请获得你的昵称和头像", choices, authorized + "&errcode=-2");
    }
    if (step == "grant")
        return opening(authorized + "&errcode=0&code=" + issue(_codes, arguments["account"]));
    if (step == "pay")
        return askToPay(arguments["prepayid"]);
    if (step == "confirm")
        return opening(QString("mirovo-wechat://pay?errcode=%1").arg(settle(_store, arguments["prepayid"]) ? 0 : -1));
    if (step == "share") {
        const QString title = arguments["scene"] == "1" ? "分享到朋友圈" : "发送给朋友";
        return question("微信", arguments["title"], {choice(title, answering("mirovo-wechat://share?errcode=0"))},
                        "mirovo-wechat://share?errcode=-2");
    }
    return {};
}

QJsonObject SocialStandIn::askToPay(const QString& prepayId) const {
    const auto due = _store.prepayments.constFind(prepayId);
    if (due == _store.prepayments.cend())
        return question("微信", "该笔支付已失效", {}, "mirovo-wechat://pay?errcode=-1");
    const QString amount = QString::number(double(due->amount) / Yuan, 'f', 2);
    return question("微信", QString("向Mirovo支付 ¥%1\n不会真的扣款").arg(amount),
                    {choice("确认支付", "wechat/confirm?prepayid=" + prepayId)}, "mirovo-wechat://pay?errcode=-2");
}

std::optional<QJsonObject> SocialStandIn::asWeChatPlatform(const QString& step, const Arguments& arguments) {
    if (step == "oauth2/access_token") {
        const QString openId = _codes.take(arguments["code"]);
        return openId.isEmpty() ? platformError(40029, "invalid code") : tokensFor(openId);
    }
    if (step == "oauth2/refresh_token") {
        const QString openId = _refreshTokens.take(arguments["refresh_token"]);
        return openId.isEmpty() ? platformError(40030, "invalid refresh_token") : tokensFor(openId);
    }
    if (step != "userinfo")
        return {};
    const SocialAccount* account = accountWithId(WeChatAccounts, _accessTokens.value(arguments["access_token"]));
    if (!account || account->id != arguments["openid"])
        return platformError(40003, "invalid openid");
    return QJsonObject{{"openid", account->id},
                       {"nickname", account->nickName},
                       {"sex", account->isFemale ? 2 : 1},
                       {"headimgurl", _baseUrl + sample::avatarPath(account->avatar, account->isFemale)}};
}

std::optional<QJsonObject> SocialStandIn::asWeibo(const QString& step, const Arguments& arguments) {
    if (step == "auth")
        return question("微博", "Mirovo申请访问你的微博资料", accountChoices(WeiboAccounts, "weibo/grant?"),
                        "mirovo-weibo://auth?status=-1");
    if (step == "grant")
        return opening(QString("mirovo-weibo://auth?status=0&uid=%1&access_token=%2")
                           .arg(encoded(arguments["account"]), issue(_accessTokens, arguments["account"])));
    if (step == "share")
        return question("微博", arguments["text"], {choice("发布", answering("mirovo-weibo://share?status=0"))},
                        "mirovo-weibo://share?status=-1");
    const SocialAccount* account = accountWithId(WeiboAccounts, _accessTokens.value(arguments["access_token"]));
    if (step != "profile" || !account)
        return {};
    return QJsonObject{{"name", account->nickName},
                       {"gender", account->isFemale ? "f" : "m"},
                       {"avatar_large", _baseUrl + sample::avatarPath(account->avatar, account->isFemale)}};
}

QJsonObject SocialStandIn::tokensFor(const QString& openId) {
    return {{"openid", openId},
            {"access_token", issue(_accessTokens, openId)},
            {"refresh_token", issue(_refreshTokens, openId)}};
}

QString SocialStandIn::issue(QMap<QString, QString>& secrets, const QString& accountId) {
    return secrets.insert(randomHex(16), accountId).key();
}

} // namespace peers
