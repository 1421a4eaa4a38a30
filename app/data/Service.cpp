#include "app/data/Service.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Signal<bool> Service::feedback(const QString& content) {
    return api::XKApiFeedbackCreate(content).toYes();
}

Signal<std::pair<Number, Number>> Service::unreadMessages() {
    return api::XKApiSystemPushQueueUnread().map([](const QJsonValue& payload) {
        return std::pair(numberOf(payload["count"]), numberOf(payload["count_buy"]));
    });
}

} // namespace mirovo
