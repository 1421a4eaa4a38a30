#include "peers/api/store/Lifecycle.h"

#include <QDateTime>

namespace peers {
namespace {

constexpr Seconds TimeToRefund = Day;
constexpr Seconds TimeToReview = Minute;
constexpr Seconds ReminderLead = 15 * Minute;
constexpr Seconds LongestPause = 15 * Minute;
constexpr Seconds LongestOverrun = Hour;

QString titleOf(Store& store, const Slot& slot) {
    return "「" + store.topics.at(slot.topicId).title + "」";
}

void catchUpOrder(Store& store, Order& order) {
    if (order.state == OrderState::Unpaid && store.now >= order.createdAt + TimeToPay)
        cancel(store, order);
    if (order.state == OrderState::Refunding && store.now >= order.cancelledAt + TimeToRefund) {
        order.state = OrderState::Refunded;
        const Slot& slot = store.slotOf(order);
        recordMoney(store, {0, order.buyerId, Flow::Refund, order.total, "退款" + titleOf(store, slot), slot.hostId});
    }
}

void catchUpSlot(Store& store, Slot& slot) {
    if (slot.ended)
        return;
    // The app tells everybody that the meeting is over, and leaves it to the service to record that.
    if (slot.pausedAt != 0 && store.now >= slot.pausedAt + LongestPause)
        return endMeeting(store, slot);
    if (store.now < slot.start - ReminderLead)
        return;
    if (store.now >= slot.end() + LongestOverrun) {
        // Guests whose host never opened the room get their money back.
        if (slot.conference.isEmpty())
            for (Order* order : store.placesTaken(slot))
                cancel(store, *order);
        endMeeting(store, slot);
    } else if (!slot.reminded && !store.paidOrders(slot).empty()) {
        slot.reminded = true;
        notify(store, {.userId = slot.hostId,
                       .type = slot.reservedFor ? NoticeType::BookingReminder : NoticeType::Reminder,
                       .tip = "您的话题" + titleOf(store, slot) + "即将开始，请准时进入聊天室",
                       .slotId = slot.id});
    }
}

void catchUpNotice(Store& store, Notice& notice) {
    const Booking* booking = store.bookings.find(notice.bookingId);
    if (!booking || booking->start > store.now)
        return;
    if (notice.type == NoticeType::Requested && booking->answer == Answer::None)
        notice.type = NoticeType::RequestLapsed;
    if (notice.type == NoticeType::Accepted && !store.isPaidBy(store.timeSlots.at(booking->slotId), booking->buyerId))
        notice.type = NoticeType::AcceptanceLapsed;
}

void catchUpApplication(Store& store, User& user) {
    if (user.hostState != HostState::UnderReview || store.now < user.appliedAt + TimeToReview)
        return;
    user.hostState = HostState::Approved;
    user.approvedAt = store.now;
    notify(store, {0, user.id, NoticeType::HostApproved, "恭喜您通过审核，快去发布第一个话题吧"});
}

bool settleActivity(Store& store, Activity& activity, Id payerId) {
    if (store.now >= activity.end || std::ssize(activity.participants) >= activity.most ||
        !activity.participants.insert(payerId).second)
        return false;
    recordMoney(store, {0, payerId, Flow::Payment, -activity.price, "参加「" + activity.title + "」", activity.userId});
    return true;
}

} // namespace

void notify(Store& store, Notice notice) {
    notice.createdAt = store.now;
    store.notices.add(notice);
}

void recordMoney(Store& store, MoneyRecord record) {
    record.createdAt = store.now;
    store.money.add(record);
}

Slot& addSlot(Store& store, Slot slot) {
    slot.hostId = store.topics.at(slot.topicId).userId;
    slot.createdAt = slot.updatedAt = store.now;
    slot.roomPassword = randomDigits(6);
    return store.timeSlots.add(slot);
}

Order& placeOrder(Store& store, const Slot& slot, Id buyerId) {
    Order& order =
        store.orders.add({.slotId = slot.id, .buyerId = buyerId, .total = slot.price, .createdAt = store.now});
    order.number = QDateTime::fromSecsSinceEpoch(store.now).toString("yyyyMMddHHmm") + QString::number(order.id);
    return order;
}

void pay(Store& store, Order& order) {
    const Slot& slot = store.slotOf(order);
    order.state = OrderState::Booked;
    recordMoney(store, {0, order.buyerId, Flow::Payment, -order.total, "购买" + titleOf(store, slot), slot.hostId});
    notify(store,
           {0, slot.hostId, NoticeType::Bought, "购买了您的话题" + titleOf(store, slot), order.buyerId, slot.id});
}

bool settle(Store& store, const QString& prepayId) {
    const Prepayment due = store.prepayments.take(prepayId);
    if (Activity* activity = store.activities.find(due.activityId))
        return settleActivity(store, *activity, due.payerId);
    Order* order = store.orders.find(due.orderId);
    if (!order || order->state != OrderState::Unpaid)
        return false;
    pay(store, *order);
    return true;
}

void cancel(Store& store, Order& order) {
    order.state = order.isPaid() ? OrderState::Refunding : OrderState::Cancelled;
    order.cancelledAt = store.now;
}

void callGuests(Store& store, const Slot& slot) {
    for (const Order* order : store.paidOrders(slot))
        notify(store,
               {0, order->buyerId, NoticeType::RoomOpened, titleOf(store, slot) + "已开启聊天", slot.hostId, slot.id});
}

void endMeeting(Store& store, Slot& slot) {
    slot.ended = true;
    slot.pausedAt = 0;
    for (Order* order : store.placesTaken(slot)) {
        if (order->state == OrderState::Unpaid) {
            cancel(store, *order);
        } else if (order->state == OrderState::Booked) {
            order->state = OrderState::Met;
            recordMoney(store,
                        {0, slot.hostId, Flow::Income, order->total, "收入" + titleOf(store, slot), order->buyerId});
        }
    }
}

Comment& evaluate(Store& store, Order& order, int stars, const QString& content) {
    order.state = OrderState::Evaluated;
    return store.comments.add({0, order.id, stars, content, store.now});
}

Booking& requestBooking(Store& store, const Booking& booking) {
    Booking& added = store.bookings.add(booking);
    notify(store, {0, store.hostOf(added), NoticeType::Requested, "发来预约", added.buyerId, 0, added.id});
    return added;
}

void answerBooking(Store& store, Booking& booking, bool accept) {
    booking.answer = accept ? Answer::Accepted : Answer::Refused;
    if (accept)
        booking.slotId =
            addSlot(store, {0, booking.topicId, 0, booking.start, booking.minutes, 1, booking.price, booking.buyerId})
                .id;
    notify(store, {.userId = booking.buyerId,
                   .type = accept ? NoticeType::Accepted : NoticeType::Refused,
                   .tip = accept ? "对方接受了您的预约，请尽快支付" : "很抱歉，对方拒绝了您的预约",
                   .otherId = store.hostOf(booking),
                   .slotId = booking.slotId,
                   .bookingId = booking.id});
}

void catchUp(Store& store) {
    for (Order* order : store.orders.all())
        catchUpOrder(store, *order);
    for (Notice* notice : store.notices.all())
        catchUpNotice(store, *notice);
    for (Slot* slot : store.timeSlots.all())
        catchUpSlot(store, *slot);
    for (User* user : store.users.all())
        catchUpApplication(store, *user);
}

} // namespace peers
