#include "peers/api/Reply.h"

#include <QJsonDocument>

namespace peers::envelope {
namespace {

constexpr int Success = 100;

Reply wrap(int status, const QString& tips, const QJsonObject& payload = {}) {
    const QJsonObject body{{"RESPONSE_STATUS", status}, {"Tips", tips}, {"RESPONSE_INFO", payload}};
    return {.body = QJsonDocument(body).toJson(QJsonDocument::Compact)};
}

} // namespace

Reply success(const QJsonObject& payload) {
    return wrap(Success, "成功", payload);
}

Reply refusal(const QString& tips, int status) {
    return wrap(status, tips);
}

Reply expiredLogin() {
    return wrap(ExpiredLogin, "登录已过期，请重新登录");
}

} // namespace peers::envelope
