#pragma once

#include "rtc/src/util/Json.h"

#include <deque>
#include <functional>

namespace Lumarc {

struct RseConfReq {
    using Outcome = std::function<void(const rtc::Json& reply)>;

    const char* name;
    /// Makes the request of the room client, whose reply must come back through `Proc` in a later turn.
    std::function<void()> invoke;
    Outcome onFailed{};
    Outcome onCompleted{};
};

/// A conference's requests to the room client. One is in flight at a time, and the next reply is taken for its answer,
/// whatever that says. Nothing is sent before the queue is opened, and nothing after it was closed.
class RseConfReqQueue {
public:
    void Add(RseConfReq request);
    /// Overtakes those that wait.
    void AddFirst(RseConfReq request);
    void Proc(bool isError, const rtc::Json& reply);

    void open();
    /// A request in flight still gets its answer.
    void close();

private:
    void sendNext();

    bool _isOpen = false;
    std::optional<RseConfReq> _inFlight;
    std::deque<RseConfReq> _waiting;
};

} // namespace Lumarc
