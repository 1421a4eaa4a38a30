#include "app/base/Urls.h"

#include <QRegularExpression>

namespace mirovo {

bool isWebUrl(const QUrl& url) {
    return url.isValid() && !url.host().isEmpty() && (url.scheme() == "http" || url.scheme() == "https");
}

QString percentEncoded(const QString& text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text));
}

QString maskedUrl(const QUrl& url) {
    static const QRegularExpression secret(R"(([?&#](?:\w*token|secret|code|openid)=)[^&]*)");
    return url.adjusted(QUrl::RemoveUserInfo).toString(QUrl::FullyEncoded).replace(secret, R"(\1***)");
}

} // namespace mirovo
