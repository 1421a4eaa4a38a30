#pragma once

#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// Asks a router for a sign of life at a moment when the network is known to work. If none comes soon, it is the
/// connection that is dead, and a new one will do.
class RouterCheck {
public:
    explicit RouterCheck(ClientCore& core) : _call(core) {}

    void start(const Handle<ObjectAgent>& router);
    void cancel() { _call.cancel(); }
    /// True once, when the time for an answer is over.
    bool takeFailure();

private:
    CallSlot _call;
    Stopwatch _since;
};

} // namespace Client
