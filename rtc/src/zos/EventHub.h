#pragma once

#include "rtc/src/zos/Event.h"
#include "rtc/src/zos/TaskTable.h"

#include <map>
#include <vector>

namespace rtc {

/// Who has subscribed to what, in the order in which they did.
class EventHub {
public:
    explicit EventHub(const TaskTable& tasks) : _tasks(tasks) {}

    bool subscribe(const events::Key& key, const ZOS_SUBSCRIPTION& subscriber);
    bool publish(const events::Key& key, const std::any& data);

private:
    struct Entry {
        ZOS_TASK_ID task;
        std::weak_ptr<const events::Subscriber> subscriber;
    };

    /// Without those that have ended; needs the lock.
    std::vector<Entry>& entries(const events::Key& key);

    const TaskTable& _tasks;
    std::mutex _mutex;
    std::map<events::Key, std::vector<Entry>> _entries;
};

} // namespace rtc
