#pragma once

#include "rtc/src/client/base/VyxTypes.h"

#include <condition_variable>
#include <mutex>

namespace vyx {

/// The right to have a request under way in a room. One thread takes it, and whichever thread learns of the request's
/// end gives it back. Since only one call of `end` succeeds, a request is answered once.
class RequestSlot {
public:
    static constexpr int64_t TimeoutMs = 33'000;

    struct Request {
        VyxEvent type = VyxEvent::None;
        uint64_t serial = 0;

        bool operator==(const Request&) const = default;
    };

    /// Waits until the slot is free. Gives nothing when it is closed, or when the request that holds it has become
    /// overdue: the caller may be on the very thread that would run the time-out.
    std::optional<Request> take(VyxEvent type);
    /// Takes the slot at once; a request that holds it is forgotten. Gives nothing when it is closed, or is held by a
    /// request of this type.
    std::optional<Request> takeOver(VyxEvent type);
    /// False when the request has lost the slot meanwhile. With `andClose` no other request gets it afterwards.
    bool end(const Request& request, bool andClose);
    /// For good. Gives the request that held the slot.
    std::optional<Request> close();

    std::optional<Request> waiting() const;
    std::optional<Request> overdue() const;
    bool isClosed() const;

private:
    Request begin(VyxEvent type);
    bool isOverdue() const;

    mutable std::mutex _mutex;
    std::condition_variable _freed;
    std::optional<Request> _waiting;
    int64_t _deadlineMs = 0;
    uint64_t _lastSerial = 0;
    bool _closed = false;
};

} // namespace vyx
