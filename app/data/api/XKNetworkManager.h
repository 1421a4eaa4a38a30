#pragma once

#include "app/base/HttpClient.h"

namespace mirovo {

/// The HTTP client of the service's API: it knows who is logged in, and the envelope around every answer.
class XKNetworkManager : public HttpClient {
public:
    /// Its base URL is the setting "api.base_url".
    static XKNetworkManager& sharedInstance();
    static Error makeInvalidParameterError();

    struct Credentials {
        QString userId;
        QString token;

        bool operator==(const Credentials&) const = default;
    };

    const Credentials& credentials() const { return _credentials; }
    /// For `ModelCenter::setLoginUser`, which keeps them in step with the logged-in user.
    void setCredentials(Credentials credentials) { _credentials = std::move(credentials); }

    /// The path with the authentication query; unchanged while nobody is logged in.
    QString bindAuthWithApi(const QString& path) const;
    static QString bindAuthWithApi(const QString& path, const QString& userId, const QString& token);
    static QString bindCityWithApi(const QString& path);

    /// Opens the envelope: the payload of a success, an error with the service's own text, or, for an expired login,
    /// `ModelCenter::tokenInvalidSignal` and a completion without a value. The signal is silent when the user has
    /// signed in anew, or out, since the request was made with `credentials`. Without any, nothing can have expired.
    Signal<QJsonValue> commonHandleBlock(const HttpResponse& response, const Credentials& credentials) const;

private:
    using HttpClient::HttpClient;

    Credentials _credentials;
};

} // namespace mirovo
