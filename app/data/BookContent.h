#pragma once

#include "app/data/BookTimes.h"
#include "app/data/Topic.h"

namespace mirovo {

/// A guest's request for a meeting at a time of their own choosing, as a notice carries it.
class BookContent : public Model {
public:
    Property<QString> topicId;
    Property<QString> topicTitile;
    Property<QString> sellerId;
    Property<QString> buyerId;
    Property<QDateTime> expectTime;
    Property<Number> timeLegth;    ///< Minutes.
    Property<QString> expectPrice; ///< Yuan.
    Property<QString> remarks;
    Property<QString> avatar; ///< Of the other party.
    Property<QString> name;   ///< Of the other party.
    Property<Ref<Topic>> topic;
    Property<Ref<BookTimes>> times;

    Fields fields() const override;
};

} // namespace mirovo
