#include "tests/app/monkey/World.h"

#include "peers/main/KnownUsers.h"
#include "tests/app/support/Await.h"

namespace mirovo::monkey {

namespace {

QJsonObject payloadOf(const Signal<HttpResponse>& call) {
    return support::valueOf(call).body["RESPONSE_INFO"].toObject();
}

} // namespace

World::World(peers::Manner manner) : service({.manner = manner}), cloud({.knownUsers = peers::usersOf(service)}) {
    const auto set = [](const char* setting, const QByteArray& value) {
        qputenv(Settings::environmentName(setting), value);
    };
    set(Settings::ApiBaseUrl, service.baseUrl().toEncoded());
    set(Settings::SocialClientsUrl, service.socialUrl().toEncoded());
    set(Settings::WeChatApiUrl, service.socialUrl().toEncoded());
    set(Settings::RtcServer, cloud.serverAddress().c_str());
    set(Settings::RtcAppKey, peers::Cloud::AppKey);
}

QString World::tokenOf(const QString& userId) {
    return service.issueToken({qUtf8Printable(userId), "", "", ""});
}

QJsonObject World::get(const QString& userId, const QString& path, HttpClient::Parameters query) {
    service.behave();
    query.insert(query.end(), {{"user_id", userId}, {"auth_token", tokenOf(userId)}});
    return payloadOf(HttpClient(service.baseUrl()).get(path, query));
}

QJsonObject World::post(const QString& userId, const QString& path, const HttpClient::Parameters& form) {
    service.behave();
    const QString target = path + "?user_id=" + userId + "&auth_token=" + QUrl::toPercentEncoding(tokenOf(userId));
    return payloadOf(HttpClient(service.baseUrl()).post(target, form));
}

QString World::telephoneOf(const QString& userId) {
    return get(userId, "api/user/user_info").value("telephone").toString();
}

QString World::lastSmsCode() const {
    const auto requests = service.requests("api/user/sendsms");
    return requests.empty() ? QString() : service.lastSmsCode(requests.back().form["telephone"]);
}

} // namespace mirovo::monkey
