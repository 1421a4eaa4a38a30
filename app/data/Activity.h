#pragma once

#include "app/data/User.h"

namespace mirovo {

enum class ActivityPhase { NotStarted = 0, UnderWay = 1, Ended = 2 };

/// An event with a lottery that users join by paying its price.
class Activity : public Model {
public:
    Property<QString> activityId;
    Property<QString> userId; ///< The host's.
    Property<QString> username;
    Property<QString> photoUrl;
    Property<QString> title;
    Property<QString> content;
    Property<QString> reward;
    Property<QString> aboutMe;
    Property<QString> link;
    Property<Number> max; ///< Participants at most.
    Property<Number> min;
    Property<Number> lucky;    ///< The number of winners.
    Property<Number> involved; ///< Participants so far.
    Property<QDateTime> startTime;
    Property<QDateTime> endTime;
    Property<QDateTime> lotteryTime;
    Property<Number> price;
    Property<Number> activityStatus;
    Property<Number> aimType;
    Property<Number> activityJoinType; ///< 1 when the logged-in user has joined.

    /// Its phase now.
    ActivityPhase activityType() const;

    static Signal<Ref<Activity>> activityInfoWithId(const QString& activityId);
    /// The participants.
    static Signal<Refs<User>> activityListWithId(const QString& activityId, int pageNum);
    static Signal<bool> reportActivityWithId(const QString& activityId, const QString& content);

    Fields fields() const override;
};

} // namespace mirovo
