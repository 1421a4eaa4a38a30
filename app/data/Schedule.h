#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// One time slot of a topic, and the timing of its meeting.
class Schedule : public Model {
public:
    /// Seconds after which a pause ends the meeting.
    static constexpr qint64 LongestPause = 900;

    Property<QString> scheduleId;
    Property<QString> userId;
    Property<QString> topicId;
    Property<Number> qty;          ///< Places offered.
    Property<Number> bookQty;      ///< Places booked.
    Property<QDateTime> shareTime; ///< The meeting's start.
    Property<Number> duration;     ///< Minutes.
    Property<Number> price;        ///< Yuan for one person.
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;
    Property<Number> buy;
    Property<Number> isStatus;
    Property<QDateTime> startTime; ///< When the room's timer was last started or resumed.
    Property<QDateTime> pauseTime; ///< When the present pause began.
    Property<QDateTime> lastActionTime;
    Property<Number> actionDuration; ///< Seconds served.
    Property<Number> pauseDuration;  ///< Seconds paused.

    /// The length of the meeting. One that the service doesn't tell never runs out.
    qint64 bookedSeconds() const;
    /// The service says "not paused" with no `pauseTime`, or with the time 0, be it as a text of another time zone.
    bool isPaused() const;
    /// In all, perhaps: the service may add up the pauses of a meeting.
    bool isPausedTooLong() const { return pauseDuration().toInt64() >= LongestPause; }

    /// `date` is the start in seconds since 1970.
    static Signal<Ref<Schedule>> shareScheduleWithTopicId(const QString& topicId, int qty, qint64 date, Number duration,
                                                          Number price);
    Signal<Ref<Schedule>> editScheduleWithQty(int qty, qint64 date, Number duration, Number price);
    Signal<bool> deleteSchedule() const;
    /// Reports what is given of the room's timing and merges the service's view of it. Delivers null when this slot is
    /// gone by then.
    Signal<Ref<Schedule>> updateTimePauseTime(Number servedSeconds, const QDateTime& pausedAt,
                                              const QDateTime& resumedAt);

    Fields fields() const override;
};

} // namespace mirovo
