#pragma once

#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/FailureCount.h"
#include "rtc/external/src/Client/core/MessageReceivers.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// Reads the messages that the cloud has stored for the account, and hands them to their receivers. The first come with
/// the login, often before the receivers, so a message waits for its own.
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
    void onReceiverAdded();

    void resetFailures() { _failures.reset(); }
    void cancel();
    /// Reads from the start again.
    void forget();

private:
    void setEnd(long long end);
    void onReply(int result, const Handle<IputStream>& reply);
    void receive(const Stream& encoded);
    /// False when there is nobody to take it.
    bool deliver(const Account::OfflineMessage& message);
    void tellPosition();

    ClientCore& _core;
    const AccountSession& _session;
    const MessageReceivers& _receivers;

    long long _next = -1; ///< the positions from here up to `_end` are still to be read
    long long _end = 0;
    bool _isEndGuessed = false; ///< since we were given the position, the cloud has not told its last message
    Stopwatch _lastNotice;
    std::vector<Account::OfflineMessage> _waiting; ///< those without a receiver

    CallSlot _call{_core};
    Stopwatch _lastCall = Stopwatch::due();
    FailureCount _failures{_core, "recvMessageError"};
};

} // namespace Client
