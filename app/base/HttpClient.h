#pragma once

#include "app/base/Signal.h"

#include <QDateTime>
#include <QJsonValue>
#include <QStringList>
#include <QUrl>

#include <chrono>

namespace mirovo {

/// The codes of `Error::urlDomain`. A form that failed with `CannotConnect` has never left the phone.
enum class UrlError {
    Unknown = -1,
    TimedOut = -1001,
    UnsupportedUrl = -1002,
    CannotConnect = -1004,
    Lost = -1005,
    TooLong = -1103
};
/// The codes of `Error::responseDomain`.
enum class ResponseError { BadStatus = -1011, BadContentType = -1016, BadJson = 3840 };

struct HttpResponse {
    /// Undefined when the body was empty.
    QJsonValue body;
    int status = 0;
    /// When the server has answered, by its own clock. Invalid when it doesn't say.
    QDateTime date = {};
};

/// One file of a multipart upload.
struct UploadFileInfo {
    QByteArray data;
    QString filename;
    QString mineType;
};

/// Sends forms and reads JSON. Each subscription to one of its signals sends one request, which its disposal cancels;
/// the signals don't need the client to live on. Requests are logged under "mirovo.http", tokens masked.
class HttpClient {
public:
    using Parameters = std::vector<std::pair<QString, QString>>;
    /// Each file with the name of its form field.
    using Files = std::vector<std::pair<QString, UploadFileInfo>>;

    static constexpr std::chrono::milliseconds DefaultTimeout = std::chrono::seconds(60);

    /// Paths are resolved against `baseUrl`; without one they must be whole addresses.
    explicit HttpClient(const QUrl& baseUrl = {}) { setBaseUrl(baseUrl); }

    /// Its path ends in "/".
    const QUrl& baseUrl() const { return _baseUrl; }
    void setBaseUrl(const QUrl& baseUrl);
    /// For servers that label their JSON otherwise.
    void acceptContentType(const QString& type) { _contentTypes.append(type); }
    /// How long a request may stand still. Real time: a test's clock doesn't hurry the network.
    void setTimeout(std::chrono::milliseconds timeout) { _timeout = timeout; }

    Signal<HttpResponse> get(const QString& path, const Parameters& parameters = {}) const;
    Signal<HttpResponse> post(const QString& path, const Parameters& parameters = {}) const;
    /// Multipart: the parameters first, then the files.
    Signal<HttpResponse> post(const QString& path, const Parameters& parameters, const Files& files) const;

private:
    QUrl _baseUrl;
    QStringList _contentTypes{"application/json", "text/json", "text/javascript"};
    std::chrono::milliseconds _timeout = DefaultTimeout;
};

/// The bytes at an http or https address, of whatever type; any other address fails, also behind a redirect.
Signal<QByteArray> fetchBytes(const QUrl& url);

/// How many requests of the whole app are under way.
int requestsInFlight();

} // namespace mirovo
