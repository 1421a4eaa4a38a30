#include "app/data/Activity.h"

#include "app/data/PendingPayments.h"
#include "app/data/ServiceClock.h"
#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Activity::fields() const {
    static constexpr Field Table[] = {
        required<&Activity::activityId>("id"),
        field<&Activity::userId>("user_id"),
        field<&Activity::username>("user_name"),
        field<&Activity::photoUrl>("upfile"),
        field<&Activity::title>("title"),
        field<&Activity::content>("content"),
        field<&Activity::reward>("reward"),
        field<&Activity::aboutMe>("about_me"),
        field<&Activity::link>("share_url"),
        field<&Activity::max>("max"),
        field<&Activity::min>("min"),
        field<&Activity::lucky>("win_number"),
        field<&Activity::involved>("user_counts"),
        field<&Activity::startTime>("start_time"),
        field<&Activity::endTime>("end_time"),
        field<&Activity::lotteryTime>("lottery_time"),
        field<&Activity::price>("price"),
        field<&Activity::activityStatus>("status"),
        field<&Activity::aimType>("type"),
        field<&Activity::activityJoinType>("is_join"),
    };
    return Table;
}

ActivityPhase Activity::activityType() const {
    const QDateTime inOneSecond = ServiceClock::now().addSecs(1);
    if (endTime().isValid() && endTime() <= inOneSecond)
        return ActivityPhase::Ended;
    return startTime().isValid() && startTime() >= inOneSecond ? ActivityPhase::NotStarted : ActivityPhase::UnderWay;
}

Signal<Ref<Activity>> Activity::activityInfoWithId(const QString& activityId) {
    return api::XKApiActivityView(activityId).toModel<Activity>().onValue([](const Ref<Activity>& activity) {
        const QString goods = PendingPayments::activity(activity->activityId());
        if (PendingPayments::stateOf(goods) == PendingPayments::State::Paid)
            activity->activityJoinType = 1;
    });
}

Signal<Refs<User>> Activity::activityListWithId(const QString& activityId, int pageNum) {
    return api::XKApiActivityUsers(activityId, pageNum).toList<User>();
}

Signal<bool> Activity::reportActivityWithId(const QString& activityId, const QString& content) {
    return api::XKApiActivityReport(activityId, content).toYes();
}

} // namespace mirovo
