#include "app/shell/social/RelayedClients.h"

#include "app/base/Urls.h"
#include "app/shell/platform/Device.h"
#include "app/ui/Screen.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QUrlQuery>

namespace mirovo {

namespace {

constexpr auto WeChatScheme = "mirovo-wechat";
constexpr auto WeiboScheme = "mirovo-weibo";

/// Delivers the path of the user's choice.
Signal<QString> askUser(const QJsonValue& question) {
    Question::Texts texts{question["title"].toString(), question["message"].toString(), "取消"};
    QStringList paths{question["cancel"].toString()};
    for (const QJsonValue choice : question["choices"].toArray()) {
        texts.otherButtons << choice["title"].toString();
        paths << choice["path"].toString();
    }
    return ActionSheet::ask(texts).map([paths](int index) { return paths[index]; });
}

/// The relay's answer to a form. The app can't be touched meanwhile, as if the other app were in front.
Signal<HttpResponse> post(const HttpClient& relay, const QString& path, const HttpClient::Parameters& form = {}) {
    return Signal<HttpResponse>([call = relay.post(path, form)](const Sink<HttpResponse>& sink) {
        const auto end = [overlay = HUDUtil::showLoadingView(nullptr)] {
            if (overlay)
                overlay->hide(true);
        };
        sink.onDispose(end);
        call.onValue(end).finally(end).feed(sink);
    });
}

/// `failureUrl` is the client's answer when the relay can't be reached or names none, since whoever has asked waits for
/// one.
void switchTo(const HttpClient& relay, const QString& path, const HttpClient::Parameters& request,
              const QString& failureUrl) {
    const auto openApp = [](const QString& url) { Device::shared().openedUrls.send(QUrl(url)); };
    post(relay, path, request)
        .flatMap([](const HttpResponse& question) { return askUser(question.body); })
        .flatMap([relay](const QString& choice) { return post(relay, choice); })
        .subscribe(
            &keyWindow(),
            [openApp, failureUrl](const HttpResponse& answer) { openApp(answer.body["open"].toString(failureUrl)); },
            [openApp, failureUrl] { openApp(failureUrl); });
}

HttpClient::Parameters fieldsOf(const SharedPage& page) {
    return {{"url", page.link},
            {"title", page.title},
            {"description", page.description},
            {"thumb", page.thumbData.toBase64()}};
}

/// An answer without a code is no success.
int codeIn(const QUrlQuery& query, const QString& key) {
    bool isNumber = false;
    const int code = query.queryItemValue(key).toInt(&isNumber);
    return isNumber ? code : -1;
}

class RelayedWeChat : public WeChatClient {
public:
    explicit RelayedWeChat(const QUrl& relay) : _relay(relay) {}

    bool isInstalled() const override { return true; }

    void authorize(const QString& scope, const QString& state, const QString& appId, ViewController&) override {
        send("auth", {{"scope", scope}, {"state", state}, {"appid", appId}}, "&state=" + percentEncoded(state));
    }

    void share(const SharedPage& page, WeChatScene scene) override {
        HttpClient::Parameters request = fieldsOf(page);
        request.emplace_back("scene", QString::number(int(scene)));
        send("share", request);
    }

    void pay(const WeChatPayRequest& request) override {
        send("pay", {{"partnerid", request.partnerId},
                     {"prepayid", request.prepayId},
                     {"noncestr", request.nonceStr},
                     {"timestamp", QString::number(request.timeStamp)},
                     {"package", request.package},
                     {"sign", request.sign}});
    }

    std::optional<WeChatResponse> responseIn(const QUrl& url) const override {
        using Kind = WeChatResponse::Kind;
        if (url.scheme() != WeChatScheme)
            return {};
        const QUrlQuery query(url);
        const Kind kind = url.host() == "auth"  ? Kind::Authorization
                          : url.host() == "pay" ? Kind::Payment
                                                : Kind::Share;
        return WeChatResponse{kind, codeIn(query, "errcode"), query.queryItemValue("code"),
                              query.queryItemValue("state", QUrl::FullyDecoded)};
    }

private:
    void send(const QString& kind, const HttpClient::Parameters& request, const QString& echoed = {}) const {
        switchTo(_relay, "wechat/" + kind, request, QString("%1://%2?errcode=-1").arg(WeChatScheme, kind) + echoed);
    }

    HttpClient _relay;
};

class RelayedWeibo : public WeiboClient {
public:
    explicit RelayedWeibo(const QUrl& relay) : _relay(relay) {}

    bool isInstalled() const override { return true; }

    void authorize(const QString& redirectUri, const QString& scope) override {
        send("auth", {{"redirect_uri", redirectUri}, {"scope", scope}});
    }

    void share(const QString& text, const QString& objectId, const SharedPage& page) override {
        HttpClient::Parameters request = fieldsOf(page);
        request.insert(request.end(), {{"text", text}, {"object_id", objectId}});
        send("share", request);
    }

    Signal<WeiboProfile> profile(const QString& userId, const QString& accessToken) override {
        return _relay.post("weibo/profile", {{"uid", userId}, {"access_token", accessToken}})
            .map([](const HttpResponse& answer) {
                return WeiboProfile{answer.body["name"].toString(), answer.body["gender"].toString(),
                                    answer.body["avatar_large"].toString()};
            });
    }

    std::optional<WeiboResponse> responseIn(const QUrl& url) const override {
        using Kind = WeiboResponse::Kind;
        if (url.scheme() != WeiboScheme)
            return {};
        const QUrlQuery query(url);
        return WeiboResponse{url.host() == "auth" ? Kind::Authorization : Kind::Share, codeIn(query, "status"),
                             query.queryItemValue("access_token"), query.queryItemValue("uid")};
    }

private:
    void send(const QString& kind, const HttpClient::Parameters& request) const {
        switchTo(_relay, "weibo/" + kind, request, QString("%1://%2?status=-2").arg(WeiboScheme, kind));
    }

    HttpClient _relay;
};

} // namespace

RelayedClients::RelayedClients(const QUrl& relay)
    : _weChat(std::make_unique<RelayedWeChat>(relay)), _weibo(std::make_unique<RelayedWeibo>(relay)) {
    _installed.add(WeChatClient::install(*_weChat));
    _installed.add(WeiboClient::install(*_weibo));
}

} // namespace mirovo
