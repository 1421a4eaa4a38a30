#include "rtc/src/Channel/TrafficCounter.h"

namespace Common::channel {

void TrafficCounter::add(int bytes, bool isData, bool isProbe, Ticks now) {
    constexpr Ticks SlotTime = 100;
    if (now - _slotStart >= SlotTime * _slots.size())
        *this = TrafficCounter(now);
    for (; now - _slotStart >= SlotTime; _slotStart += SlotTime) {
        _current = (_current + 1) % _slots.size();
        _slots[_current] = {};
    }
    Slot& slot = _slots[_current];
    slot.all += bytes;
    slot.data += isData ? bytes : 0;
    slot.probe += isProbe ? bytes : 0;
}

int TrafficCounter::kbps(int64_t Slot::*kind) const {
    int64_t bytes = 0;
    for (const Slot& slot : _slots)
        bytes += slot.*kind;
    // Bits over 1950 ms: on average the current slot is half full.
    return static_cast<int>(bytes * 4 / 975);
}

} // namespace Common::channel
