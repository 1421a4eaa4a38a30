#include "app/data/Room.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Room::fields() const {
    static constexpr Field Table[] = {
        field<&Room::live>("live"),     field<&Room::title>("title"),     field<&Room::password>("password"),
        field<&Room::now>("now"),       field<&Room::publish>("publish"), field<&Room::type>("type"),
        field<&Room::timeInfo>("time"), field<&Room::user>("user"),       field<&Room::buyer>("buyer"),
    };
    return Table;
}

Signal<Ref<Room>> Room::roomInfo(const QString& orderId) {
    return api::XKApiVideoRoom(orderId).at("room").toModel<Room>();
}

Signal<QJsonValue> Room::updateLive(const QString& number) {
    return api::XKApiVideoCreate(timeInfo() ? timeInfo()->scheduleId() : QString(), number)
        .onValue([room = refTo(this), number] { room->live = number; });
}

Signal<bool> Room::closeLive(const QString& scheduleId) const {
    return api::XKApiVideoClose(scheduleId).toYes();
}

} // namespace mirovo
