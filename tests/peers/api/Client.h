#pragma once

#include "peers/api/ApiServer.h"

#include <QJsonArray>
#include <QJsonObject>

#include <httplib.h>

inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}

namespace peers {

/// A plain caller of the service that shares no code with the app.
class Client {
public:
    using Fields = QMap<QString, QString>;

    struct Answer {
        int status = 0; ///< The envelope's; 0 when there was none.
        QString tips;
        QJsonObject payload;

        const QJsonValue operator[](const char* key) const { return payload[key]; }
        QJsonArray list(const char* key = "list") const { return payload[key].toArray(); }
    };

    explicit Client(const ApiServer& server);
    Client(ApiServer& server, const sample::Account& account);

    /// Takes the credentials of a sign-in.
    void adopt(const Answer& login);

    Answer get(const QString& path, const Fields& query = {}) const;
    Answer post(const QString& path, const Fields& form = {}) const;
    Answer upload(const QString& path, const httplib::MultipartFormDataItems& parts) const;
    httplib::Result fetch(const QString& url) const;

private:
    httplib::Client http() const;
    std::string target(const QString& path, Fields query = {}) const;

    QUrl _baseUrl;
    Fields _credentials;
};

inline constexpr int Success = 100;
inline constexpr int Expired = 108;

} // namespace peers
