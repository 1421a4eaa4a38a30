#include "rtc/src/zos/EventHub.h"

namespace rtc {

bool EventHub::subscribe(const events::Key& key, const ZOS_SUBSCRIPTION& subscriber) {
    if (!_tasks.find(subscriber->task))
        return false;
    const std::lock_guard lock(_mutex);
    entries(key).push_back({subscriber->task, subscriber});
    return true;
}

bool EventHub::publish(const events::Key& key, const std::any& data) {
    std::unique_lock lock(_mutex);
    const std::vector<Entry> due = entries(key);
    lock.unlock();

    bool allQueued = true;
    for (const Entry& entry : due) {
        const auto task = _tasks.find(entry.task);
        if (!task)
            continue;
        allQueued &= task->post([weak = entry.subscriber, copy = data]() mutable {
            if (const auto subscriber = weak.lock())
                subscriber->procedure(copy);
        });
    }
    return allQueued;
}

std::vector<EventHub::Entry>& EventHub::entries(const events::Key& key) {
    auto& entries = _entries[key];
    std::erase_if(entries, [](const Entry& entry) { return entry.subscriber.expired(); });
    return entries;
}

} // namespace rtc
