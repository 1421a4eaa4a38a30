#pragma once

#include "rtc/src/util/Json.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>

namespace rtc {

struct Notification {
    std::string name;
    /// The cookie of the request that it answers; 0 stands for none.
    uintptr_t object = 0;
    /// Null when there is none.
    Json userInfo{};
};

/// Where the stack tells its host what has happened. Observers run inside `post`, on the poster's thread, in the order
/// in which they were added; the client API posts on the main thread only. An observer may post, observe and cancel.
class NotificationCenter {
public:
    using Observer = std::function<void(const Notification&)>;
    /// An observer is called for as long as this is kept. Dropping it doesn't wait for a call on another thread.
    using Observation = std::shared_ptr<const void>;

    /// The process's centre, which the stack posts to.
    static NotificationCenter& shared();

    /// An empty name stands for all notifications.
    [[nodiscard]] Observation observe(std::string_view name, Observer observer);
    void post(const Notification& notification);

private:
    std::mutex _mutex;
    std::vector<std::pair<std::string, std::weak_ptr<const Observer>>> _observers;
};

} // namespace rtc
