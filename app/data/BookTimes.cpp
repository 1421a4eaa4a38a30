#include "app/data/BookTimes.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields BookTimes::fields() const {
    static constexpr Field Table[] = {
        field<&BookTimes::timeID>("id"),
        field<&BookTimes::userID>("user_id"),
        field<&BookTimes::topicID>("topic_id"),
        field<&BookTimes::requestTime>("request_time"),
        field<&BookTimes::videoLength>("video_length"),
        field<&BookTimes::pauseTime>("pause_time"),
        field<&BookTimes::pauseLength>("pause_length"),
        field<&BookTimes::createTime>("create_time"),
        field<&BookTimes::updateTime>("update_time"),
        field<&BookTimes::number>("number"),
        field<&BookTimes::time>("time"),
        field<&BookTimes::length>("length"),
        field<&BookTimes::price>("price"),
    };
    return Table;
}

} // namespace mirovo
