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

Payload Payload::withSent() const {
    return map([sent = _sent](const QJsonValue& payload) {
        QJsonObject record = payload.toObject();
        for (const auto& [key, value] : sent)
            if (!record.contains(key))
                record.insert(key, value);
        return QJsonValue(record);
    });
}

Payload Payload::orAnswerOf(const Payload& record) const {
    return flatMap([record, sent = _sent](const QJsonValue& payload) {
        const auto isTold = [&payload](const auto& field) { return !payload[field.first].isUndefined(); };
        return std::ranges::any_of(sent, isTold) ? just(payload) : record.orElse(payload);
    });
}

} // namespace mirovo::api
