#include "rtc/src/zos/Event.h"

#include "rtc/src/zos/Runtime.h"

namespace rtc::events {

bool subscribe(const Key& key, const ZOS_SUBSCRIPTION& subscriber) {
    const auto runtime = Runtime::current();
    return runtime && runtime->events.subscribe(key, subscriber);
}

bool publish(const Key& key, const std::any& data) {
    const auto runtime = Runtime::current();
    return runtime && runtime->events.publish(key, data);
}

} // namespace rtc::events
