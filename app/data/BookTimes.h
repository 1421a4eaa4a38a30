#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// The time slot inside a booking request.
class BookTimes : public Model {
public:
    Property<QString> timeID;
    Property<QString> userID;
    Property<QString> topicID;
    Property<QString> requestTime;
    Property<QString> videoLength;
    Property<QDateTime> pauseTime;
    Property<QString> pauseLength;
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;
    Property<Number> number;
    Property<QDateTime> time;
    Property<QString> length;
    Property<QString> price;

    Fields fields() const override;
};

} // namespace mirovo
