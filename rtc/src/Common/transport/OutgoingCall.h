#pragma once

#include "Common/Containers.h"
#include "Common/Result.h"
#include "Common/Stream.h"
#include "rtc/src/Common/transport/EventBase.h"

#include <atomic>

namespace Common {

/// A request as the connections see it: what to send, how long to wait, and whom to tell. It is in the hands of one
/// connection at a time, from `ConnectionI::addCall` until exactly one `cmdResult` or `throwException`. These run with
/// no connection's lock held, and may give the call to a connection again before they return. A result that
/// `asksToTryElsewhere` comes in a job of its own; any other inside an event, perhaps on the poll thread.
class OutgoingCall : public EventBase {
public:
    virtual void cmdResult(int result, const Stream& reply) = 0;
    void throwException(Outcome outcome, const Exception& failure) {
        cmdResult(resultCode(outcome), encodeFailure(failure));
    }

    String command;
    Stream params;
    StrStrMap callParams;
    String objectIdText; ///< for log lines
    unsigned startTicks = 0;
    unsigned timeout = 0; ///< in ms from `startTicks`
    /// Set by whoever logs trouble with the call, so that its end is logged at the same level.
    std::atomic<bool> troubleLogged = false;

protected:
    OutgoingCall() : EventBase(SendRequest) {}

private:
    friend class ConnectionI;

    bool _refusedOnce = false; ///< by one connection of a pair, which has given it to the other
};

} // namespace Common
