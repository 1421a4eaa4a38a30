#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

constexpr int MostPlaces = 5;

Slot edited(Call& call, Slot slot) {
    slot.start = call.time("time");
    slot.minutes = call.integer("length", 1, Call::LongestMeeting);
    slot.places = call.integer("number", 1, MostPlaces);
    slot.price = call.amount("price");
    slot.updatedAt = call.store.now;
    require(slot.start > call.store.now, "开始时间必须晚于当前时间");
    return slot;
}

Slot& unbookedSlot(Call& call) {
    Slot& slot = call.own(call.store.timeSlots, "id", &Slot::hostId);
    require(!slot.reservedFor && call.store.placesTaken(slot).empty(), "该时间已有人预约，不能修改或删除");
    return slot;
}

QJsonObject create(Call& call) {
    const Topic& topic = call.own(call.store.topics, "topic_id");
    return call.view.slot(addSlot(call.store, edited(call, {.topicId = topic.id})));
}

QJsonObject update(Call& call) {
    Slot& slot = unbookedSlot(call);
    slot = edited(call, slot);
    return call.view.slot(slot);
}

QJsonObject erase(Call& call) {
    unbookedSlot(call).deleted = true;
    return {};
}

} // namespace

Endpoints timesEndpoints() {
    return {
        {Method::Post, "api/times/create", Access::Member, create},
        {Method::Post, "api/times/update", Access::Member, update},
        {Method::Post, "api/times/delete", Access::Member, erase},
    };
}

} // namespace peers
