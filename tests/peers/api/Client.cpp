#include "tests/peers/api/Client.h"

#include <QJsonDocument>

namespace peers {
namespace {

/// Whatever the other tests run against, these know the service's own answers.
[[maybe_unused]] const bool isOwnManner = qunsetenv("MIROVO_API_MANNER");

std::string encode(const Client::Fields& fields) {
    QByteArrayList pairs;
    for (const auto& [key, value] : fields.asKeyValueRange())
        pairs.append(key.toUtf8() + '=' + QUrl::toPercentEncoding(value));
    return pairs.join('&').toStdString();
}

Client::Answer unwrap(const httplib::Result& result) {
    const QJsonDocument body = QJsonDocument::fromJson(result ? result->body.c_str() : "");
    return {body["RESPONSE_STATUS"].toVariant().toInt(), body["Tips"].toString(), body["RESPONSE_INFO"].toObject()};
}

} // namespace

Client::Client(const ApiServer& server) : _baseUrl(server.baseUrl()) {}

Client::Client(ApiServer& server, const sample::Account& account)
    : _baseUrl(server.baseUrl()), _credentials{{"user_id", account.id}, {"auth_token", server.issueToken(account)}} {}

void Client::adopt(const Answer& login) {
    _credentials = {{"user_id", login["user_id"].toString()}, {"auth_token", login["auth_token"].toString()}};
}

Client::Answer Client::get(const QString& path, const Fields& query) const {
    return unwrap(http().Get(target(path, query)));
}

Client::Answer Client::post(const QString& path, const Fields& form) const {
    return unwrap(http().Post(target(path), encode(form), "application/x-www-form-urlencoded"));
}

Client::Answer Client::upload(const QString& path, const httplib::MultipartFormDataItems& parts) const {
    return unwrap(http().Post(target(path), httplib::Headers(), parts));
}

httplib::Result Client::fetch(const QString& url) const {
    return http().Get(_baseUrl.resolved(QUrl(url)).toString(QUrl::RemoveScheme | QUrl::RemoveAuthority).toStdString());
}

httplib::Client Client::http() const {
    httplib::Client client(_baseUrl.host().toStdString(), _baseUrl.port());
    client.set_url_encode(false);
    client.set_read_timeout(std::chrono::minutes(10));
    return client;
}

std::string Client::target(const QString& path, Fields query) const {
    query.insert(_credentials);
    return "/api/" + path.toStdString() + (query.empty() ? "" : "?" + encode(query));
}

} // namespace peers
