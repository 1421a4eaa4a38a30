#pragma once

#include "Common/Adapter.h"
#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/FailureCount.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Account {
struct Request;
}

namespace Client {

/// Fetches the requests that the cloud queues for this device, runs them on the client's adapter, and sends the
/// results back. A position is the queue's generation in the high half and its last request's number in the low half.
class RelayedRequests {
public:
    /// `onUnsteady` is called when the generation has changed for the third time.
    RelayedRequests(ClientCore& core, const AccountSession& session, const Handle<Common::Adapter>& adapter,
                    std::function<void()> onUnsteady);

    /// The cloud has said where its queue stands.
    void updatePosition(long long position);
    void check();
    /// Fetches although nothing was announced.
    void askAgain();

    void hurry();
    void resetFailures() { _failures.reset(); }
    void resetBackgroundPace() { _backgroundFetches = 0; }
    void cancel();
    /// Knows of no queue any more.
    void forget();

private:
    class Reply;

    bool isFetchDue();
    void onReply(int result, const Handle<IputStream>& reply);
    void run(int number, const Account::Request& request);

    ClientCore& _core;
    const AccountSession& _session;
    const Handle<Common::Adapter> _adapter;
    const std::function<void()> _onUnsteady;

    int _generation = 0;
    int _generationChanges = 0;
    long long _next = 0; ///< the numbers from here up to `_end` are still to be fetched
    long long _end = 0;
    Stopwatch _lastNotice;

    CallSlot _call{_core};
    Stopwatch _lastCall = Stopwatch::due();
    int _backgroundFetches = 0;
    FailureCount _failures{_core, "recvRequestError"};
};

} // namespace Client
