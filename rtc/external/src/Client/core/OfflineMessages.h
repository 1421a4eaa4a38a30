#pragma once

#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/FailureCount.h"
#include "rtc/external/src/Client/core/MessageReceivers.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// Reads the messages that the cloud has stored for the account, and hands them to their receivers.
class OfflineMessages {
public:
    OfflineMessages(ClientCore& core, const AccountSession& session, const MessageReceivers& receivers)
        : _core(core), _session(session), _receivers(receivers) {}

    /// The next message to read.
    void setPosition(long long position);
    /// The cloud has said which its last message is.
    void updateLast(long long last);
    /// Needs an open session.
    void check();

    void resetFailures() { _failures.reset(); }
    void cancel();
    /// Reads from the start again.
    void forget();

private:
    void setEnd(long long end);
    void onReply(int result, const Handle<IputStream>& reply);
    void deliver(const Common::LongStreamMap& messages, long long nextPosition);
    bool deliver(const Stream& encoded);

    ClientCore& _core;
    const AccountSession& _session;
    const MessageReceivers& _receivers;

    long long _next = -1; ///< the positions from here up to `_end` are still to be read
    long long _end = 0;
    Stopwatch _lastNotice;

    CallSlot _call{_core};
    Stopwatch _lastCall = Stopwatch::due();
    FailureCount _failures{_core, "recvMessageError"};
};

} // namespace Client
