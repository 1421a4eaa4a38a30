#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

/// Asking again for a place that is not paid yet gives the same order.
QJsonObject orderPlace(Call& call, const Slot& slot) {
    Store& store = call.store;
    require(slot.hostId != call.myId(), "不能购买自己的话题");
    require(!store.isPaidBy(slot, call.myId()), "您已购买过该时间");
    if (const Order* unpaid = store.placeOf(slot, call.myId()))
        return {{"order", call.view.order(*unpaid)}};
    const bool isOffered =
        slot.reservedFor ? slot.reservedFor == call.myId() : store.topics.at(slot.topicId).isPublic();
    require(isOffered && !slot.deleted && !slot.ended && slot.start > store.now, "该时间已不可预约");
    require(std::ssize(store.placesTaken(slot)) < slot.places, "名额已满");
    return {{"order", call.view.order(placeOrder(store, slot, call.myId()))}};
}

QJsonObject orderSlot(Call& call) {
    return orderPlace(call, call.record(call.store.timeSlots));
}

QJsonObject orderBooking(Call& call) {
    const Notice& notice = call.own(call.store.notices, "qid");
    require(notice.type == NoticeType::Accepted, "该预约未被接受或已失效");
    return orderPlace(call, call.store.timeSlots.at(notice.slotId));
}

QJsonObject paymentRequest(Call& call, const Prepayment& due) {
    const QString prepayId = "wx" + randomHex(16);
    call.store.prepayments.insert(prepayId, due);
    const QJsonObject info{{"retcode", 0},
                           {"retmsg", "ok"},
                           {"appid", "wx0000000000000000"},
                           {"partnerid", "1900000001"},
                           {"prepayid", prepayId},
                           {"noncestr", randomHex(16)},
                           {"timestamp", call.store.now},
                           {"package", "Sign=WXPay"},
                           {"sign", randomHex(16).toUpper()}};
    return {{"info", info}};
}

/// The id is the slot's, not the order's.
QJsonObject payForSlot(Call& call) {
    Order* order = call.store.placeOf(call.record(call.store.timeSlots), call.myId());
    require(order, "订单不存在或已超时");
    require(!order->isPaid(), "订单已支付");
    return paymentRequest(call, {.payerId = call.myId(), .amount = order->total, .orderId = order->id});
}

QJsonObject payForActivity(Call& call) {
    Activity& activity = call.record(call.store.activities);
    require(call.store.now >= activity.start, "活动尚未开始");
    require(call.store.now < activity.end, "活动已结束");
    require(!activity.participants.contains(call.myId()), "您已参加该活动");
    require(std::ssize(activity.participants) < activity.most, "名额已满");
    return paymentRequest(call, {.payerId = call.myId(), .amount = activity.price, .activityId = activity.id});
}

} // namespace

Endpoints paymentEndpoints() {
    return {
        {Method::Post, "api/wxpay/create", Access::Member, orderSlot},
        {Method::Post, "api/wxpay/bespeakcreate", Access::Member, orderBooking},
        {Method::Post, "api/wxpay/request", Access::Member, payForSlot},
        {Method::Post, "api/alipay/request", Access::Member, payForSlot},
        {Method::Post, "api/wxpay/activity_request", Access::Member, payForActivity},
        {Method::Post, "api/alipay/activity_request", Access::Member, payForActivity},
    };
}

} // namespace peers
