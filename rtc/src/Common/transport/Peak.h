#pragma once

#include "rtc/src/Common/transport/Statistics.h"

#include <atomic>
#include <mutex>

namespace Common {

/// The highest value of a figure, and when it was seen. After a day without a new one, half as much will do for the
/// next. Any thread may use it.
class Peak {
public:
    void offer(long long value) {
        if (value > _toBeat.load(std::memory_order_relaxed))
            record(value);
    }
    /// Sets `key`, and `key` + "Time".
    void publish(Statistics& statistics, const String& key);

private:
    void record(long long value);

    std::atomic<long long> _toBeat = 0;
    std::mutex _mutex;
    long long _value = 0;
    long long _timeMs = 0;
    unsigned _ticks = 0;
};

} // namespace Common
