#pragma once

#include "app/base/HttpClient.h"

namespace mirovo {

/// The HTTP client of the service's API: it knows who is logged in, and the envelope around every answer.
class XKNetworkManager : public HttpClient {
public:
    /// Its base URL is the setting "api.base_url".
    static XKNetworkManager& sharedInstance();
    static Error makeInvalidParameterError();

    const QString& userId() const { return _userId; }
    const QString& token() const { return _token; }
    /// For `ModelCenter::setLoginUser`, which keeps them in step with the logged-in user.
    void setCredentials(const QString& userId, const QString& token);

    /// The path with the authentication query; unchanged while nobody is logged in.
    QString bindAuthWithApi(const QString& path) const;
    static QString bindAuthWithApi(const QString& path, const QString& userId, const QString& token);
    static QString bindCityWithApi(const QString& path);

    /// Opens the envelope: the payload of a success, an error with the service's own text, or, for an expired login,
    /// `ModelCenter::tokenInvalidSignal` and a completion without a value.
    static Signal<QJsonValue> commonHandleBlock(const HttpResponse& response);

private:
    using HttpClient::HttpClient;

    QString _userId;
    QString _token;
};

} // namespace mirovo
