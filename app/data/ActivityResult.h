#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// The outcome of an activity's lottery.
class ActivityResult : public Model {
public:
    Property<QString> activityId;
    Property<Number> involved;
    Property<QDateTime> endTime;
    Property<QStringList> luckyList; ///< One text for each winner.

    static Signal<Ref<ActivityResult>> activityResult(const QString& activityId);

    Fields fields() const override;
};

} // namespace mirovo
