#include "app/base/Error.h"

namespace mirovo {

Error Error::described(const QString& domain, qint64 code, const QString& description) {
    return {domain, code, {{descriptionKey, description}}};
}

Error Error::serverFault() {
    return {QStringLiteral("服务器出错"), 500};
}

QString Error::description() const {
    return userInfo.value(descriptionKey).toString();
}

bool Error::isRefusal() const {
    return domain != urlDomain && domain != responseDomain && *this != serverFault();
}

QString Error::displayText() const {
    if (domain == urlDomain || domain == responseDomain)
        return QStringLiteral("请求任务超时");
    // The service may refuse without saying why.
    return domain.isEmpty() ? serverFault().domain : domain;
}

} // namespace mirovo
