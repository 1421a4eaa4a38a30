#include "app/data/Topic.h"

#include "app/base/Dates.h"
#include "app/data/ModelCenter.h"
#include "app/data/api/Endpoints.h"

namespace mirovo {

namespace {

QString joined(QStringList photoIds) {
    photoIds.removeAll(QString());
    return photoIds.join(',');
}

/// The service may save a topic without telling its id. The user's own topics do, where only one has that title.
Signal<Ref<Topic>> withId(const Ref<Topic>& saved, const QString& title) {
    if (!saved->topicId().isEmpty())
        return Signal<Ref<Topic>>::just(saved);
    const auto findIn = [saved, title](Refs<Topic> own) {
        std::erase_if(own, [&title](const Ref<Topic>& topic) { return topic->title() != title; });
        return own.size() == 1 ? own.front() : saved;
    };
    return Topic::topicListWithPageNum(1).map(findIn).orElse(saved);
}

Result<Refs<Purchase>> meetingsOf(const QJsonValue& payload) {
    Refs<Purchase> all;
    std::optional<Error> lastError;
    for (const char* key : {"seller_list", "list", "booklist"}) {
        if (const Result<Refs<Purchase>> list = mapModels<Purchase>(payload[key]))
            all.insert(all.end(), list->begin(), list->end());
        else
            lastError = list.error();
    }
    if (lastError)
        return *lastError;
    return all;
}

} // namespace

Fields Topic::fields() const {
    static constexpr Field Table[] = {
        field<&Topic::topicId>("id"),
        field<&Topic::userId>("user_id"),
        field<&Topic::title>("title"),
        field<&Topic::number>("number"),
        field<&Topic::content>("content"),
        field<&Topic::stored>("amount"),
        field<&Topic::status>("status"),
        field<&Topic::createTime>("create_time"),
        field<&Topic::updateTime>("update_time"),
        field<&Topic::messageTopicId>("topic_id"),
        field<&Topic::link>("share_url"),
        field<&Topic::photoUrl>("upfile"),
        field<&Topic::talkTime>("length"),
        field<&Topic::star>("avg_star"),
        field<&Topic::commentQty>("comment_count"),
        field<&Topic::favoriteQty>("topicUser_count"),
        field<&Topic::seenQty>("order_count"),
        field<&Topic::follow>("is_focus"),
        field<&Topic::user>("user"),
        field<&Topic::schedules>("times"),
        field<&Topic::affixs>("upfiles"),
    };
    return Table;
}

Signal<Refs<Topic>> Topic::recommendTopicsWithPageNum(int pageNum) {
    return api::XKApiTopicIndex(pageNum).toList<Topic>();
}

Signal<Refs<Topic>> Topic::topicListWithPageNum(int pageNum) {
    return api::XKApiTopicMy(pageNum).toList<Topic>();
}

Signal<Refs<Topic>> Topic::myTopicListWithUserId(const QString& userId, int pageNum, int pageSize) {
    return api::XKApiTopicUserList(userId, pageNum, pageSize).toList<Topic>();
}

Signal<Refs<Topic>> Topic::followTopicListWithPageNum(int pageNum) {
    return api::XKApiTopicFocus(pageNum).toList<Topic>();
}

Signal<Refs<User>> Topic::followTopicUsersWithId(const QString& topicId, int pageNum) {
    return api::XKApiTopicFocusUser(topicId, pageNum).toList<User>();
}

Signal<Refs<User>> Topic::topicSeenListWithId(const QString& topicId, int pageNum) {
    return api::XKApiTopicOrderUser(topicId, pageNum).toList<User>();
}

Signal<Refs<Comment>> Topic::topicCommentListWithId(const QString& topicId, int pageNum) {
    return api::XKApiTopicComment(topicId, pageNum).toList<Comment>();
}

Signal<bool> Topic::followTopicWithId(const QString& topicId, bool follow) {
    return api::XKApiTopicFocusTopic(topicId, follow).toYes();
}

Signal<bool> Topic::reportTopicWithId(const QString& topicId, const QString& content) {
    return api::XKApiTopicReport(topicId, content).toYes();
}

Signal<Ref<Topic>> Topic::shareTopicWithTitle(const QString& title, const QString& content,
                                              const QStringList& photoIdList, TopicStatus status) {
    return api::XKApiTopicCreate(title, content, status, joined(photoIdList))
        .toSaved<Topic>()
        .flatMap([title](const Ref<Topic>& topic) { return withId(topic, title); });
}

Signal<bool> Topic::deleteTopic() const {
    return api::XKApiTopicDelete(topicId()).toYes();
}

Signal<Ref<Topic>> Topic::editTopicWithTitle(const QString& title, const QString& content,
                                             const QStringList& photoIdList, TopicStatus status) {
    return api::XKApiTopicUpdate(topicId(), title, content, status, joined(photoIdList)).savedInto(refTo(this));
}

Signal<Ref<Topic>> Topic::topicInfo() {
    return api::XKApiTopicView(topicId()).mergedInto(refTo(this));
}

Signal<Ref<Topic>> Topic::myTopicInfo() {
    return api::XKApiTopicMyView(topicId()).mergedInto(refTo(this));
}

Signal<Refs<Purchase>> Topic::toSeeListWithPageNum(int /*pageNum*/) {
    return api::XKApiTopicRightAway().toList<Purchase>("booklist");
}

Signal<Refs<Purchase>> Topic::mySeeListWithPageNum(int /*pageNum*/) {
    return api::XKApiTopicRoom()
        .onValue([] { ModelCenter::sharedCenter().readRedDotSignal.send(true); })
        .tryMap(meetingsOf);
}

Signal<bool> Topic::notSuitable(const QString& topicId) {
    return api::XKApiTopicNotSuitable(topicId).toYes();
}

Signal<bool> Topic::bookTopicWithId(const QString& topicId, const QString& sellerId, const QString& title, Number price,
                                    const QString& dateStr, Number minutes, const QString& note) {
    return api::XKApiTopicBespeak(topicId, sellerId, title, price, dateStr, minutes, note).toYes();
}

Signal<bool> Topic::agreeBookTopicWithMessageId(const QString& messageId, bool agree) {
    return api::XKApiTopicBespeakAnswer(messageId, agree).toYes();
}

Signal<bool> Topic::sendMessageToCustomerWithScheduleId(const QString& scheduleId) {
    return api::XKApiTopicSendNotices(scheduleId).toYes();
}

void Topic::didMap(const QJsonObject& json) {
    const QJsonValue time = json["time"];
    if (time.isObject())
        schedule = mapModel<Schedule>(time).valueOr(nullptr);
    else if (const Number seconds = Number::parse(textOf(time)); seconds.isSet())
        actionTime = dateFromSeconds(seconds.toInt64());
}

} // namespace mirovo
