#include "app/data/Room.h"

#include "app/data/ServiceClock.h"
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

// It began by the clock of the host's phone or of the service, and either may differ from ours, also in its time zone.
// Whoever came back to a pause that only seems too long would end the meeting, so the shortest length counts, and from
// 15 minutes on only if the service has counted as many.
qint64 Room::pausedSeconds() const {
    const Ref<Schedule>& slot = timeInfo();
    if (!slot || !slot->isPaused())
        return 0;
    const qint64 limit = slot->isPausedTooLong() ? std::numeric_limits<int>::max() : Schedule::LongestPause;
    qint64 shortest = limit;
    for (const QDateTime& date : {ServiceClock::now(), now().isValid() ? now() : ServiceClock::now()}) {
        const qint64 length = slot->pauseTime().secsTo(date);
        if (length >= 0)
            shortest = std::min(shortest, length);
    }
    return shortest < limit ? shortest : 0;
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
