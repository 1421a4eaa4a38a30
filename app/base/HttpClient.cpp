#include "app/base/HttpClient.h"

#include "app/base/HttpTransfer.h"
#include "app/base/Urls.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

namespace mirovo {

namespace {

QString formOf(const HttpClient::Parameters& parameters) {
    QStringList pairs;
    for (const auto& [key, value] : parameters)
        pairs.append(percentEncoded(key) + '=' + percentEncoded(value));
    return pairs.join('&');
}

QByteArray quoted(const QString& name) {
    return '"' + name.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
}

QByteArray multipartOf(const HttpClient::Parameters& parameters, const HttpClient::Files& files,
                       const QByteArray& boundary) {
    const QByteArray head = "--" + boundary + "\r\nContent-Disposition: form-data; name=";
    QByteArray body;
    for (const auto& [key, value] : parameters)
        body += head + quoted(key) + "\r\n\r\n" + value.toUtf8() + "\r\n";
    for (const auto& [key, file] : files)
        body += head + quoted(key) + "; filename=" + quoted(file.filename) +
                "\r\nContent-Type: " + file.mineType.toLatin1() + "\r\n\r\n" + file.data + "\r\n";
    return body + "--" + boundary + "--\r\n";
}

Result<HttpResponse> decode(const http::Reply& reply, const QStringList& contentTypes) {
    if (reply.body.trimmed().isEmpty())
        return HttpResponse{QJsonValue::Undefined, reply.status, reply.date};
    if (!contentTypes.contains(reply.contentType))
        return Error::described(Error::responseDomain, qint64(ResponseError::BadContentType),
                                "Unacceptable content type: " + reply.contentType);
    QJsonParseError fault;
    const QJsonDocument json = QJsonDocument::fromJson(reply.body, &fault);
    if (json.isNull())
        return Error::described(Error::responseDomain, qint64(ResponseError::BadJson), fault.errorString());
    return HttpResponse{json.isObject() ? QJsonValue(json.object()) : QJsonValue(json.array()), reply.status,
                        reply.date};
}

Signal<HttpResponse> exchange(http::Request request, const QStringList& contentTypes) {
    return http::transfer(std::move(request)).tryMap([contentTypes](const http::Reply& reply) {
        return decode(reply, contentTypes);
    });
}

} // namespace

void HttpClient::setBaseUrl(const QUrl& baseUrl) {
    _baseUrl = baseUrl;
    if (!baseUrl.isEmpty() && !baseUrl.path().endsWith('/'))
        _baseUrl.setPath(baseUrl.path() + '/');
}

Signal<HttpResponse> HttpClient::get(const QString& path, const Parameters& parameters) const {
    const QString query = parameters.empty() ? QString() : (path.contains('?') ? '&' : '?') + formOf(parameters);
    return exchange({"GET", _baseUrl.resolved(path + query), _timeout}, _contentTypes);
}

Signal<HttpResponse> HttpClient::post(const QString& path, const Parameters& parameters) const {
    return exchange(
        {"POST", _baseUrl.resolved(path), _timeout, "application/x-www-form-urlencoded", formOf(parameters).toLatin1()},
        _contentTypes);
}

Signal<HttpResponse> HttpClient::post(const QString& path, const Parameters& parameters, const Files& files) const {
    const QByteArray boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
    return exchange({"POST", _baseUrl.resolved(path), _timeout, "multipart/form-data; boundary=" + boundary,
                     multipartOf(parameters, files, boundary)},
                    _contentTypes);
}

Signal<QByteArray> fetchBytes(const QUrl& url) {
    return http::transfer({"GET", url, HttpClient::DefaultTimeout}).map([](const http::Reply& reply) {
        return reply.body;
    });
}

} // namespace mirovo
