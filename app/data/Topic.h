#pragma once

#include "app/data/Affix.h"
#include "app/data/Comment.h"
#include "app/data/Purchase.h"
#include "app/data/Schedule.h"
#include "app/data/User.h"

namespace mirovo {

enum class TopicStatus { Published = 0, Draft = 2 };

/// A subject that a host offers to talk about, with its photos and time slots.
class Topic : public Model {
public:
    Property<QString> topicId;
    Property<QString> userId; ///< The host's.
    Property<QString> title;
    Property<Number> number; ///< People invited.
    Property<QString> content;
    Property<Number> stored;
    Property<Number> status; ///< A `TopicStatus`.
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;
    Property<QString> messageTopicId;
    Property<QString> link;
    Property<QString> photoUrl;
    Property<Number> talkTime; ///< Minutes.
    Property<Number> star;
    Property<Number> commentQty;
    Property<Number> favoriteQty;
    Property<Number> seenQty; ///< Guests who met the host on it.
    Property<Number> follow;
    Property<Ref<User>> user;
    Property<Refs<Schedule>> schedules;
    Property<Refs<Affix>> affixs;
    Property<Ref<Schedule>> schedule; ///< The one slot that a row refers to, when "time" is an object.
    Property<QDateTime> actionTime;   ///< The meeting's start, when "time" is a number of seconds.

    static Signal<Refs<Topic>> recommendTopicsWithPageNum(int pageNum);
    /// The logged-in user's own topics.
    static Signal<Refs<Topic>> topicListWithPageNum(int pageNum);
    static Signal<Refs<Topic>> myTopicListWithUserId(const QString& userId, int pageNum, int pageSize);
    static Signal<Refs<Topic>> followTopicListWithPageNum(int pageNum);
    static Signal<Refs<User>> followTopicUsersWithId(const QString& topicId, int pageNum);
    static Signal<Refs<User>> topicSeenListWithId(const QString& topicId, int pageNum);
    static Signal<Refs<Comment>> topicCommentListWithId(const QString& topicId, int pageNum);
    static Signal<bool> followTopicWithId(const QString& topicId, bool follow);
    static Signal<bool> reportTopicWithId(const QString& topicId, const QString& content);

    /// Empty photo ids, which stand for failed uploads, are skipped.
    static Signal<Ref<Topic>> shareTopicWithTitle(const QString& title, const QString& content,
                                                  const QStringList& photoIdList, TopicStatus status);
    Signal<bool> deleteTopic() const;
    // These merge the answer into this topic, and deliver it.
    Signal<Ref<Topic>> editTopicWithTitle(const QString& title, const QString& content, const QStringList& photoIdList,
                                          TopicStatus status);
    Signal<Ref<Topic>> topicInfo();
    Signal<Ref<Topic>> myTopicInfo();

    /// The meetings that can be joined right away; the service has only one page of them.
    static Signal<Refs<Purchase>> toSeeListWithPageNum(int pageNum);
    /// The user's meetings as host, as guest and as requested, in one page. Loading them hides the red dots.
    static Signal<Refs<Purchase>> mySeeListWithPageNum(int pageNum);
    static Signal<bool> notSuitable(const QString& topicId);
    /// Asks the host for a meeting at `dateStr`, "yyyy-MM-dd HH:mm:ss". The note may be empty, but not null.
    static Signal<bool> bookTopicWithId(const QString& topicId, const QString& sellerId, const QString& title,
                                        Number price, const QString& dateStr, Number minutes, const QString& note);
    static Signal<bool> agreeBookTopicWithMessageId(const QString& messageId, bool agree);
    static Signal<bool> sendMessageToCustomerWithScheduleId(const QString& scheduleId);

    void didMap(const QJsonObject& json) override;

    Fields fields() const override;
};

} // namespace mirovo
