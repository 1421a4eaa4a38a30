#include "app/data/api/XKNetworkManager.h"

#include "app/base/Mapper.h"
#include "app/base/Settings.h"
#include "app/base/Urls.h"
#include "app/data/ModelCenter.h"

namespace mirovo {

namespace {

constexpr qint64 StatusSuccess = 100;
constexpr auto CityId = "1";

} // namespace

XKNetworkManager& XKNetworkManager::sharedInstance() {
    static XKNetworkManager manager(Settings::value(Settings::ApiBaseUrl));
    return manager;
}

Error XKNetworkManager::makeInvalidParameterError() {
    return {QStringLiteral("无效的参数"), 403};
}

QString XKNetworkManager::bindAuthWithApi(const QString& path) const {
    const auto& [userId, token] = _credentials;
    return userId.isEmpty() ? path : bindAuthWithApi(path, userId, token);
}

QString XKNetworkManager::bindAuthWithApi(const QString& path, const QString& userId, const QString& token) {
    return path + "?user_id=" + userId + "&auth_token=" + percentEncoded(token);
}

QString XKNetworkManager::bindCityWithApi(const QString& path) {
    return path + "&city_id=" + CityId;
}

Signal<QJsonValue> XKNetworkManager::commonHandleBlock(const HttpResponse& response,
                                                       const Credentials& credentials) const {
    const QJsonValue& envelope = response.body;
    if (!envelope.isObject())
        return Signal<QJsonValue>::fail(Error::serverFault());

    const qint64 status = numberOf(envelope["RESPONSE_STATUS"]).toInt64();
    if (status == StatusSuccess)
        return Signal<QJsonValue>::just(envelope["RESPONSE_INFO"]);
    // Whoever has sent no login is told that it takes one.
    if (status != Error::LoginStatus || credentials.userId.isEmpty())
        return Signal<QJsonValue>::fail({textOf(envelope["Tips"]), status});
    if (credentials == _credentials)
        ModelCenter::sharedCenter().tokenInvalidSignal.send();
    return Signal<QJsonValue>::empty();
}

} // namespace mirovo
