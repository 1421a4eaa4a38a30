#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

constexpr const char* Over = "交流已结束";

Slot& runningSlot(Call& call, const QString& key) {
    Slot& slot = call.own(call.store.timeSlots, key, &Slot::hostId);
    require(!slot.ended, Over);
    return slot;
}

QJsonObject room(Call& call) {
    Store& store = call.store;
    const Order& order = call.myOrder();
    const Slot& slot = store.slotOf(order);
    require(order.isPaid(), "订单未支付或已取消");
    require(!slot.ended, Over);
    const auto showGuest = [](const View& view, const Order& paid) {
        return view.user(view.store.users.at(paid.buyerId));
    };
    const QJsonObject room{{"live", slot.conference},
                           {"title", store.topics.at(slot.topicId).title},
                           {"password", slot.roomPassword},
                           {"now", decimal(store.now)},
                           {"publish", ""},
                           {"type", slot.places == 1 ? 1 : 2},
                           {"time", call.view.slot(slot)},
                           {"user", call.view.user(store.users.at(slot.hostId))},
                           {"buyer", call.view.array(store.paidOrders(slot), showGuest)}};
    return {{"room", room}};
}

/// A host who has lost the conference records a new one; the guests are called only for the first.
QJsonObject open(Call& call) {
    Slot& slot = runningSlot(call, "time_id");
    if (std::exchange(slot.conference, call.text("live")).isEmpty())
        callGuests(call.store, slot);
    return {};
}

QJsonObject close(Call& call) {
    endMeeting(call.store, call.own(call.store.timeSlots, "id", &Slot::hostId));
    return {};
}

QJsonObject reportTiming(Call& call) {
    Slot& stored = runningSlot(call, "id");
    Slot slot = stored;
    if (call.has("video_length"))
        slot.served = call.integer("video_length", 0, Day);
    if (call.has("pause_time"))
        slot.pausedAt = call.time("pause_time");
    if (call.has("start_time")) {
        slot.resumedAt = call.time("start_time");
        if (slot.pausedAt)
            slot.pausedBefore += std::max<Seconds>(slot.resumedAt - slot.pausedAt, 0);
        slot.pausedAt = 0;
    }
    stored = slot;
    return {{"times", call.view.slot(slot)}};
}

} // namespace

Endpoints videoEndpoints() {
    return {
        {Method::Get, "api/video/room", Access::Member, room},
        {Method::Post, "api/video/create", Access::Member, open},
        {Method::Post, "api/video/close", Access::Member, close},
        {Method::Post, "api/video/change", Access::Member, reportTiming},
    };
}

} // namespace peers
