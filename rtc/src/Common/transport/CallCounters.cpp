#include "rtc/src/Common/transport/CallCounters.h"

#include "Common/Result.h"

namespace Common {

void CallCounters::finished(int result, unsigned periodMs) {
    _waiting.fetch_sub(1, std::memory_order_relaxed);
    (isFailure(result) ? _failed : _succeeded).fetch_add(1, std::memory_order_relaxed);
    _periodPeak.offer(periodMs);
}

void CallCounters::schd() {
    std::lock_guard lock(_rateMutex);
    const long long total = _succeeded + _failed;
    _rate.add(int(total - std::exchange(_rated, total)));
}

void CallCounters::publish(Statistics& statistics, const String& side) {
    const String prefix = "EventManager." + side;
    statistics.set(prefix + "WaitCall", _waiting.load());
    statistics.set(prefix + "SuccessCall", _succeeded.load());
    statistics.set(prefix + "FailedCall", _failed.load());
    _waitingPeak.publish(statistics, "EventManager.Max" + side + "WaitCall");
    _periodPeak.publish(statistics, "EventManager.Max" + side + "CallPeriod");
    std::lock_guard lock(_rateMutex);
    statistics.set(prefix + "AvgCall", _rate.getRate().perSecond);
}

} // namespace Common
