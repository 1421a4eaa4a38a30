#pragma once

#include "rtc/src/Common/transport/OutgoingCall.h"

#include <atomic>
#include <list>
#include <unordered_map>
#include <vector>

namespace Common {

/// The requests that a connection has sent and that wait for their replies. One thread at a time changes it; any may
/// ask the const questions.
class PendingCalls {
public:
    struct Expired {
        Handle<OutgoingCall> call;
        bool connectionTimedOut; ///< else the call's own time is up
    };

    explicit PendingCalls(uint32_t firstId) : _nextId(firstId) {}

    /// Returns the id that the call is sent under.
    int add(Handle<OutgoingCall> call, unsigned now);
    /// Empty when no call waits under that id.
    Handle<OutgoingCall> take(int id);
    /// The one that was looked at longest ago comes first.
    std::vector<Handle<OutgoingCall>> takeAll();
    /// Looks at each call every three seconds. Its own time-out ends it no sooner than six seconds after it was sent.
    std::vector<Expired> takeExpired(unsigned now, unsigned connectionTimeout);

    size_t size() const { return _size.load(std::memory_order_relaxed); }
    bool empty() const { return size() == 0; }
    /// Whether `takeExpired` would look at a call.
    bool isLookDue(unsigned now) const;

private:
    struct Entry {
        Entry(Handle<OutgoingCall> call, unsigned now) : call(std::move(call)), sentTicks(now), lookedTicks(now) {}
        Handle<OutgoingCall> call;
        int id = 0;
        unsigned sentTicks;
        unsigned lookedTicks;
    };

    void publish();

    uint32_t _nextId;
    std::list<Entry> _entries; ///< by `lookedTicks`
    std::unordered_map<int, std::list<Entry>::iterator> _byId;
    std::atomic<size_t> _size = 0;
    std::atomic<unsigned> _oldestLook = 0;
};

} // namespace Common
