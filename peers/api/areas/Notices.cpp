#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

/// The meeting that a notice is about: a slot, or what a guest has asked for.
QJsonObject showContent(const View& view, const Notice& notice) {
    Store& store = view.store;
    const Booking* booking = store.bookings.find(notice.bookingId);
    const Slot slot = notice.slotId ? store.timeSlots.at(notice.slotId)
                                    : Slot{0, booking->topicId, 0, booking->start, booking->minutes, 1, booking->price};
    const Topic& topic = store.topics.at(slot.topicId);
    QJsonObject content{{"topic_id", decimal(topic.id)},
                        {"title", topic.title},
                        {"seller_id", decimal(topic.userId)},
                        {"buyer_id", decimal(notice.userId == topic.userId ? notice.otherId : notice.userId)},
                        {"time", decimal(slot.start)},
                        {"length", slot.minutes},
                        {"price", QString::number(yuan(slot.price), 'f', 2)},
                        {"remarks", booking ? booking->remarks : QString()},
                        {"topic", view.meeting(slot)}};
    if (const User* other = store.users.find(notice.otherId))
        content = content + QJsonObject{{"name", other->shownName()}, {"upfile", view.url(other->avatar)}};
    if (notice.slotId)
        content.insert("times", view.slot(slot));
    return content;
}

QJsonObject showNotice(const View& view, const Notice& notice) {
    const Booking* booking = view.store.bookings.find(notice.bookingId);
    const QJsonObject shown{{"qid", decimal(notice.id)},
                            {"user_id", decimal(notice.userId)},
                            {"create_time", decimal(notice.createdAt)},
                            {"tip", notice.tip},
                            {"type", int(notice.type)},
                            {"status_bespeak", int(booking ? booking->answer : Answer::None)}};
    if (!booking && !notice.slotId)
        return shown;
    const QJsonObject content = showContent(view, notice);
    return shown + QJsonObject{{"content", content}, {"topic", content["topic"]}};
}

QJsonObject notices(Call& call) {
    const auto mine = call.store.notices.newest(is(&Notice::userId, call.myId()));
    const QJsonObject page = call.page(mine, showNotice);
    for (Notice* notice : mine)
        notice->read = true;
    return page;
}

QJsonObject unread(Call& call) {
    const auto mine = call.store.notices.where(is(&Notice::userId, call.myId()));
    const auto isNewPurchase = [](const Notice* notice) {
        return notice->type == NoticeType::Bought && !notice->seenAmongMeetings;
    };
    return {{"count", int(std::ranges::count(mine, false, &Notice::read))},
            {"count_buy", int(std::ranges::count_if(mine, isNewPurchase))}};
}

QJsonObject sendToGuests(Call& call) {
    callGuests(call.store, call.own(call.store.timeSlots, "time_id", &Slot::hostId));
    return {};
}

} // namespace

Endpoints noticeEndpoints() {
    return {
        {Method::Get, "api/topic/my_notice", Access::Member, notices},
        {Method::Get, "api/systemPushQueue/unread", Access::Member, unread},
        {Method::Post, "api/topic/sendnotices", Access::Member, sendToGuests},
    };
}

} // namespace peers
