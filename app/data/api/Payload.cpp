#include "app/data/api/Payload.h"

namespace mirovo::api {

Payload Payload::at(const char* key) const {
    return map([key = QString(key)](const QJsonValue& payload) { return payload[key]; });
}

Signal<bool> Payload::toYes() const {
    return map([] { return true; });
}

Signal<QJsonObject> Payload::toObject() const {
    return map([](const QJsonValue& payload) { return payload.toObject(); });
}

} // namespace mirovo::api
