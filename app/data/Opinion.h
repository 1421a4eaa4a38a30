#pragma once

#include "app/data/Topic.h"
#include "app/data/User.h"

namespace mirovo {

/// A guest's evaluation of a meeting.
class Opinion : public Model {
public:
    Property<QString> opinionId;
    Property<QString> userId; ///< The author's.
    Property<QString> sellerId;
    Property<QString> topicId;
    Property<QString> orderNO;
    Property<QString> content;
    Property<Number> star;
    Property<Ref<Topic>> topic;
    Property<Ref<User>> user;
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;

    static Signal<Ref<Opinion>> shareOpinionWithOrderNO(const QString& orderNO, int star, const QString& content);
    /// Those that the user wrote.
    static Signal<Refs<Opinion>> myOpinionsWithPageNum(int pageNum);
    /// Those that the user received.
    static Signal<Refs<Opinion>> getOpinionsWithPageNum(int pageNum);

    Fields fields() const override;
};

} // namespace mirovo
