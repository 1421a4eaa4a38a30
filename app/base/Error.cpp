#include "app/base/Error.h"

namespace mirovo {

Error Error::described(const QString& domain, qint64 code, const QString& description) {
    return {domain, code, {{descriptionKey, description}}};
}

QString Error::description() const {
    return userInfo.value(descriptionKey).toString();
}

QString Error::displayText() const {
    return domain == urlDomain || domain == responseDomain ? QStringLiteral("请求任务超时") : domain;
}

} // namespace mirovo
