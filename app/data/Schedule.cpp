#include "app/data/Schedule.h"

#include "app/base/Dates.h"
#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Schedule::fields() const {
    static constexpr Field Table[] = {
        field<&Schedule::scheduleId>("id"),
        field<&Schedule::userId>("user_id"),
        field<&Schedule::topicId>("topic_id"),
        field<&Schedule::qty>("number"),
        field<&Schedule::bookQty>("order_count"),
        field<&Schedule::shareTime>("time"),
        field<&Schedule::duration>("length"),
        field<&Schedule::price>("price"),
        field<&Schedule::createTime>("create_time"),
        field<&Schedule::updateTime>("update_time"),
        field<&Schedule::buy>("is_buy"),
        field<&Schedule::isStatus>("status"),
        field<&Schedule::startTime>("start_time"),
        field<&Schedule::pauseTime>("pause_time"),
        field<&Schedule::lastActionTime>("request_time"),
        field<&Schedule::actionDuration>("video_length"),
        field<&Schedule::pauseDuration>("pause_length"),
    };
    return Table;
}

qint64 Schedule::bookedSeconds() const {
    // No sum with other times overflows it.
    constexpr qint64 Endless = std::numeric_limits<qint64>::max() / 2;
    const int minutes = duration().toInt();
    return minutes > 0 ? qint64(60) * minutes : Endless;
}

bool Schedule::isPaused() const {
    constexpr double Day = 86'400;
    return secondsOf(pauseTime()).toDouble() > Day;
}

Signal<Ref<Schedule>> Schedule::shareScheduleWithTopicId(const QString& topicId, int qty, qint64 date, Number duration,
                                                         Number price) {
    return api::XKApiTimesCreate(topicId, date, duration, price, qty).toSaved<Schedule>();
}

Signal<Ref<Schedule>> Schedule::editScheduleWithQty(int qty, qint64 date, Number duration, Number price) {
    return api::XKApiTimesUpdate(scheduleId(), date, duration, price, qty).savedInto(refTo(this));
}

Signal<bool> Schedule::deleteSchedule() const {
    return api::XKApiTimesDelete(scheduleId()).toYes();
}

Signal<Ref<Schedule>> Schedule::updateTimePauseTime(Number servedSeconds, const QDateTime& pausedAt,
                                                    const QDateTime& resumedAt) {
    return api::XKApiVideoChange(scheduleId(), servedSeconds, secondsOf(pausedAt), secondsOf(resumedAt))
        .at("times")
        .tryMap([receiver = std::weak_ptr(refTo(this))](const QJsonValue& times) {
            const Ref<Schedule> schedule = receiver.lock();
            return schedule ? mergeModel(schedule, times) : schedule;
        });
}

} // namespace mirovo
