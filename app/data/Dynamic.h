#pragma once

#include "app/data/Opinion.h"
#include "app/data/Topic.h"
#include "app/data/User.h"

namespace mirovo {

/// One entry of the public feed.
class Dynamic : public Model {
public:
    Property<Number> status; ///< 1 a purchase, otherwise an evaluation.
    Property<QDateTime> createTime;
    Property<Ref<User>> user;
    Property<Ref<Opinion>> opinion;
    Property<Ref<Topic>> topic;

    static Signal<Refs<Dynamic>> dynamicListWithPageNum(int pageNum);

    Fields fields() const override;
};

} // namespace mirovo
