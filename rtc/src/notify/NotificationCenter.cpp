#include "rtc/src/notify/NotificationCenter.h"

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/Immortal.h"

namespace rtc {

NotificationCenter& NotificationCenter::shared() {
    return immortal<NotificationCenter>();
}

NotificationCenter::Observation NotificationCenter::observe(std::string_view name, Observer observer) {
    const auto kept = std::make_shared<const Observer>(std::move(observer));
    const std::lock_guard lock(_mutex);
    std::erase_if(_observers, [](const auto& entry) { return entry.second.expired(); });
    _observers.emplace_back(name, kept);
    return kept;
}

void NotificationCenter::post(const Notification& notification) {
    std::vector<std::weak_ptr<const Observer>> due;
    {
        const std::lock_guard lock(_mutex);
        for (const auto& [name, observer] : _observers) {
            if (name.empty() || name == notification.name)
                due.push_back(observer);
        }
    }
    // Each is looked at only in its turn, since an earlier one may have cancelled it.
    for (const auto& weak : due) {
        if (const auto observer = weak.lock())
            guarded(notification.name, [&] { (*observer)(notification); });
    }
}

} // namespace rtc
