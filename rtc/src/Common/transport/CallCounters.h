#pragma once

#include "Common/Time.h"
#include "rtc/src/Common/transport/Peak.h"

namespace Common {

/// The statistics of the server calls or of the agent calls of an application. Any thread may use it.
class CallCounters {
public:
    void started() { _waitingPeak.offer(_waiting.fetch_add(1, std::memory_order_relaxed) + 1); }
    void finished(int result, unsigned periodMs);

    /// Feeds the rate with the calls that have finished since the last time.
    void schd();
    /// `side` is "Server" or "Agent".
    void publish(Statistics& statistics, const String& side);

private:
    std::atomic<long long> _waiting = 0;
    std::atomic<long long> _succeeded = 0;
    std::atomic<long long> _failed = 0;
    Peak _waitingPeak;
    Peak _periodPeak;

    std::mutex _rateMutex;
    RateCounter _rate;
    long long _rated = 0;
};

} // namespace Common
