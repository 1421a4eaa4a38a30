#pragma once

#include "rtc/src/Channel/Units.h"

#include <array>

namespace Common::channel {

/// The rates of the body bytes sent in the two seconds up to the last packet.
class TrafficCounter {
public:
    explicit TrafficCounter(Ticks now) : _slotStart(now) {}

    void add(int bytes, bool isData, bool isProbe, Ticks now);

    int allKbps() const { return kbps(&Slot::all); }
    int dataKbps() const { return kbps(&Slot::data); }
    int probeKbps() const { return kbps(&Slot::probe); }

private:
    struct Slot {
        int64_t all = 0;
        int64_t data = 0;
        int64_t probe = 0;
    };

    int kbps(int64_t Slot::*kind) const;

    std::array<Slot, 20> _slots;
    size_t _current = 0;
    Ticks _slotStart;
};

} // namespace Common::channel
