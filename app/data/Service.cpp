#include "app/data/Service.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

namespace {

std::pair<Number, Number> countsOf(const QJsonValue& payload) {
    return {numberOf(payload["count"]), numberOf(payload["count_buy"])};
}

} // namespace

Signal<bool> Service::feedback(const QString& content) {
    return api::XKApiFeedbackCreate(content).toYes();
}

Signal<std::pair<Number, Number>> Service::unreadMessages() {
    return api::XKApiSystemPushQueueUnread().map(&countsOf);
}

Signal<std::pair<Number, Number>> Service::news() {
    return api::XKApiSystemPushQueueUnread.quietly()().map(&countsOf);
}

} // namespace mirovo
