#pragma once

#include "Common/String.h"

#include <array>

namespace Common {

/// The stack's monotonic clock in milliseconds; never 0. It wraps, so compare unsigned differences only.
unsigned getCurTicks() noexcept;

/// Milliseconds since 1970-01-01 UTC.
long long getCurTimeMs() noexcept;

/// The local time of `ms`. The printf `format` is given seven ints: year, month, day, hour, minute, second and
/// millisecond. Empty when there is no such time.
String formatTime(const char* format, long long ms);

/// Sleeps for `ms` of real time, but at least 10; a framework thread is reported as blocked.
void sleep(int ms);

/// Measures how much happens per second, over the last three. It has no lock.
class RateCounter {
public:
    struct Rate {
        long long perSecond = 0;
        int spanMs = 0; ///< the time that it was measured over
    };

    /// A count below 1 is ignored.
    void add(int count) noexcept;
    Rate getRate() const noexcept;

private:
    struct Slot {
        unsigned opened = 0;
        unsigned count = 0;
    };

    std::array<Slot, 32> _slots;
    std::size_t _current = 0;
};

} // namespace Common
