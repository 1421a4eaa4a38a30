#include "rtc/src/Common/transport/RunningCalls.h"

#include "rtc/src/Common/transport/ServerCallI.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace Common {

bool RunningCalls::enter(const Handle<ServerCallI>& call) {
    Bucket& bucket = bucketOf(*call);
    const std::lock_guard lock(bucket.lock);
    const auto same = std::find_if(bucket.entries.begin(), bucket.entries.end(),
                                   [&](const Entry& entry) { return call->repeats(*entry.first); });
    const bool isNew = same == bucket.entries.end();
    if (isNew)
        bucket.entries.push_back({call.get(), {}});
    else
        same->repeated.push_back(call);
    return isNew;
}

RunningCalls::Calls RunningCalls::leave(const ServerCallI& call) {
    Bucket& bucket = bucketOf(call);
    const std::lock_guard lock(bucket.lock);
    const auto own = std::find_if(bucket.entries.begin(), bucket.entries.end(),
                                  [&](const Entry& entry) { return entry.first == &call; });
    if (own == bucket.entries.end())
        return {};
    Calls repeated = std::move(own->repeated);
    *own = std::move(bucket.entries.back());
    bucket.entries.pop_back();
    return repeated;
}

void RunningCalls::clear() {
    for (Bucket& bucket : _buckets) {
        std::unique_lock lock(bucket.lock);
        const auto dropped = std::exchange(bucket.entries, {});
        lock.unlock();
    }
}

/// A magic ends in a number that grows with each call.
RunningCalls::Bucket& RunningCalls::bucketOf(const ServerCallI& call) {
    return _buckets[static_cast<unsigned char>(call.magic().back()) % _buckets.size()];
}

} // namespace Common
