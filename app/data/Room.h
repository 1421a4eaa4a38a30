#pragma once

#include "app/data/Schedule.h"
#include "app/data/User.h"

namespace mirovo {

/// The video room of a booked time slot, as the service describes it.
class Room : public Model {
public:
    Property<QString> live; ///< The conference's number, empty until the host has created it.
    Property<QString> title;
    Property<QString> password;
    Property<QDateTime> now;   ///< When the service made this record.
    Property<QString> publish; ///< Where the live push goes, if anywhere.
    Property<Number> type;     ///< 1 for a one-to-one room.
    Property<Ref<Schedule>> timeInfo;
    Property<Ref<User>> user;   ///< The host.
    Property<Refs<User>> buyer; ///< The guests.

    /// How long the present pause had lasted by then, in seconds; 0 when there is none, or its length isn't known.
    qint64 pausedSeconds() const;

    static Signal<Ref<Room>> roomInfo(const QString& orderId);
    /// Tells the service the number of the room's conference; on success it becomes `live`.
    Signal<QJsonValue> updateLive(const QString& number);
    Signal<bool> closeLive(const QString& scheduleId) const;

    Fields fields() const override;
};

} // namespace mirovo
