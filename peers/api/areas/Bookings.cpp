#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

#include <QDateTime>

namespace peers {
namespace {

enum class RowState { Coming = 1, Running = 2, Waiting = 3, Payable = 4 };

/// A row of the meeting lists. "type" marks the caller's own requests and unpaid orders, which can be withdrawn.
QJsonObject row(const View& view, const Slot& slot, RowState state, const Order* order = nullptr) {
    const Topic& topic = view.store.topics.at(slot.topicId);
    const User& host = view.store.users.at(topic.userId);
    return {{"id", decimal(order ? order->id : 0)},
            {"topic_id", decimal(topic.id)},
            {"seller_id", decimal(host.id)},
            {"time_id", decimal(slot.id)},
            {"title", topic.title},
            {"name", host.shownName()},
            {"id_auth", host.identity},
            {"upfile", view.url(host.avatar)},
            {"time", decimal(slot.start)},
            {"length", slot.minutes},
            {"number", slot.places},
            {"timestatus", int(state)},
            {"is_cancel", 0},
            {"type", 0}};
}

QJsonObject withdrawable(const QJsonObject& row) {
    return row + QJsonObject{{"is_cancel", 1}, {"type", 1}};
}

QJsonObject meetingsOnOffer(Call& call) {
    Store& store = call.store;
    QJsonArray rows;
    for (const Slot* slot : store.slotsOnOffer())
        if (store.topics.at(slot->topicId).isPublic() && std::ssize(store.placesTaken(*slot)) < slot->places)
            rows.append(row(call.view, *slot, RowState::Payable));
    return {{"booklist", rows}};
}

/// The caller's requests that wait for the host's answer or for their order.
std::vector<Booking*> openRequests(Call& call) {
    Store& store = call.store;
    return store.bookings.where([&](const Booking& booking) {
        if (booking.buyerId != call.myId() || booking.start <= store.now || store.topics.at(booking.topicId).deleted)
            return false;
        return booking.answer == Answer::None ||
               (booking.answer == Answer::Accepted && !store.placeOf(store.timeSlots.at(booking.slotId), call.myId()));
    });
}

std::vector<Order*> unpaidOrders(Call& call) {
    return call.store.orders.where(
        [&](const Order& order) { return order.buyerId == call.myId() && order.state == OrderState::Unpaid; });
}

QJsonArray unsettledRows(Call& call) {
    QJsonArray rows;
    for (const Order* order : unpaidOrders(call))
        rows.append(withdrawable(row(call.view, call.store.slotOf(*order), RowState::Payable, order)));
    for (const Booking* booking : openRequests(call)) {
        const Slot wished{booking->slotId, booking->topicId, 0, booking->start, booking->minutes, 1};
        rows.append(withdrawable(row(call.view, wished, wished.id ? RowState::Payable : RowState::Waiting)));
    }
    return rows;
}

QJsonObject myMeetings(Call& call) {
    Store& store = call.store;
    auto coming = store.timeSlots.where(is(&Slot::ended, false));
    std::ranges::stable_sort(coming, {}, &Slot::start);
    QJsonArray hosted;
    QJsonArray bought;
    for (const Slot* slot : coming) {
        const RowState state = slot->conference.isEmpty() ? RowState::Coming : RowState::Running;
        if (const auto paid = store.paidOrders(*slot); slot->hostId == call.myId() && !paid.empty())
            hosted.append(row(call.view, *slot, state, paid.front()));
        else if (store.isPaidBy(*slot, call.myId()))
            bought.append(row(call.view, *slot, state, store.placeOf(*slot, call.myId())));
    }
    for (Notice* notice : store.notices.where(is(&Notice::userId, call.myId())))
        notice->seenAmongMeetings = true;
    return {{"seller_list", hosted}, {"list", bought}, {"booklist", unsettledRows(call)}};
}

QJsonObject request(Call& call) {
    const Topic& topic = call.visibleTopic("topic_id");
    require(topic.userId == toId(call.text("seller_id")), "话题不属于该用户");
    require(topic.userId != call.myId(), "不能预约自己的话题");
    const QDateTime start = QDateTime::fromString(call.text("time"), "yyyy-MM-dd HH:mm:ss");
    require(start.isValid(), "时间格式不正确");
    require(start.toSecsSinceEpoch() > call.store.now, "预约时间必须晚于当前时间");
    requestBooking(call.store, {.topicId = topic.id,
                                .buyerId = call.myId(),
                                .start = start.toSecsSinceEpoch(),
                                .minutes = call.integer("length", 1, Call::LongestMeeting),
                                .price = call.amount("price"),
                                .remarks = call.optionalText("remarks")});
    return {};
}

template <bool accept>
QJsonObject answer(Call& call) {
    const Notice& notice = call.own(call.store.notices, "qid");
    require(notice.type == NoticeType::Requested, "该预约已失效");
    Booking& booking = call.store.bookings.at(notice.bookingId);
    require(booking.answer == Answer::None, "该预约已处理");
    require(!accept || !call.store.topics.at(booking.topicId).deleted, "话题已被删除");
    answerBooking(call.store, booking, accept);
    return {};
}

/// Withdraws the caller's open requests and unpaid orders for a topic.
QJsonObject notSuitable(Call& call) {
    const Id topicId = call.record(call.store.topics).id;
    for (Order* order : unpaidOrders(call))
        if (call.store.slotOf(*order).topicId == topicId)
            cancel(call.store, *order);
    for (Booking* booking : openRequests(call)) {
        if (booking->topicId != topicId)
            continue;
        booking->answer = Answer::Withdrawn;
        if (Slot* slot = call.store.timeSlots.find(booking->slotId))
            slot->deleted = true;
    }
    return {};
}

} // namespace

Endpoints bookingEndpoints() {
    return {
        {Method::Get, "api/topic/right_away", Access::Open, meetingsOnOffer},
        {Method::Get, "api/topic/room", Access::Member, myMeetings},
        {Method::Post, "api/topic/bespeak", Access::Member, request},
        {Method::Post, "api/topic/bespass", Access::Member, answer<true>},
        {Method::Post, "api/topic/bescancel", Access::Member, answer<false>},
        {Method::Post, "api/topic/not_suitable", Access::Member, notSuitable},
    };
}

} // namespace peers
