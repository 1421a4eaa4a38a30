#pragma once

#include "rtc/src/zos/Task.h"

#include <string_view>
#include <type_traits>
#include <typeindex>

/// An event's name with the type of its data. Publisher and subscribers share one declaration:
///     inline constexpr ZOS_EVNT<StateChange> kArcAcEvntStateChanged{"kArcAcEvntStateChanged"};
template <class Data>
struct ZOS_EVNT {
    std::string_view name;
};

namespace rtc::events {

struct Subscriber {
    ZOS_TASK_ID task;
    std::function<void(std::any&)> procedure;
};

/// Events of one name but different types don't meet.
using Key = std::pair<std::string, std::type_index>;

bool subscribe(const Key& key, const std::shared_ptr<const Subscriber>& subscriber);
bool publish(const Key& key, const std::any& data);

} // namespace rtc::events

/// A subscription lasts while this is kept; null stands for none.
using ZOS_SUBSCRIPTION = std::shared_ptr<const rtc::events::Subscriber>;

/// Runs the procedure on the task, with a copy of the data, for each publication from now until the subscription or
/// the runtime ends. Null for an unknown task.
template <class Data>
[[nodiscard]] ZOS_SUBSCRIPTION Zos_ModSubEvnt(ZOS_EVNT<Data> event, ZOS_TASK_ID task,
                                              std::type_identity_t<std::function<void(Data)>> procedure) {
    auto subscriber = std::make_shared<const rtc::events::Subscriber>(rtc::events::Subscriber{
        task, [procedure = std::move(procedure)](std::any& data) { procedure(std::any_cast<Data>(std::move(data))); }});
    return rtc::events::subscribe({std::string(event.name), typeid(Data)}, subscriber) ? subscriber : nullptr;
}

/// Also withdraws what is published but not yet delivered. It doesn't wait for a delivery that has begun.
inline void Zos_ModUnSubEvnt(ZOS_SUBSCRIPTION& subscription) {
    subscription.reset();
}

/// Succeeds without subscribers too. Fails while the runtime is stopped, and when a subscriber's queue is full; the
/// others get the event all the same.
template <class Data>
int Zos_ModPubEvnt(ZOS_EVNT<Data> event, const std::type_identity_t<Data>& data) {
    return Zos_Result(rtc::events::publish({std::string(event.name), typeid(Data)}, data));
}
