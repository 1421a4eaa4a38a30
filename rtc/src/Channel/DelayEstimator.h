#pragma once

#include "rtc/src/Channel/Units.h"

#include <array>
#include <optional>

namespace Common::channel {

/// Measures how long packets queue on the path: their travel time above that of the fastest recent one, the base.
/// The two clocks involved need not agree.
class DelayEstimator {
public:
    /// Half a second of sending, and the packet that queued longest in it.
    struct Slot {
        int delay = 0;
        int pace = 0; ///< 0 in a slot that holds nothing
        Ticks sentAt = 0;
    };

    /// A packet that was sent at `sentAt`, at this pace, arrived at `arrivedAt`.
    void add(Ticks sentAt, int pace, uint16_t arrivedAt, Ticks now);

    /// Grows by one with every new slot.
    unsigned slotNumber() const { return _slotNumber; }
    /// The current slot, or one of the 15 before it.
    const Slot& slot(unsigned back = 0) const { return _history[(_slotNumber - back) % _history.size()]; }

    /// Since a packet last met no queue.
    Ticks baseAge(Ticks now) const { return now - _baseRefreshTime; }
    /// Whether the base has been falling, which means that a standing queue is draining. Asking forgets the excess,
    /// so the answer turns with the next slot unless the draining goes on.
    bool checkDraining();

private:
    struct Base {
        Ticks sentAt;
        uint16_t arrivedAt;
    };

    Slot& currentSlot() { return _history[_slotNumber % _history.size()]; }
    int measure(Ticks sentAt, uint16_t arrivedAt, Ticks now);
    int liftBase(Ticks now);

    std::optional<Base> _base;
    Ticks _baseRefreshTime = 0;
    int64_t _drained = 0;
    /// When a delay of 0-9 ms, 10-19 ms and so on was last seen.
    std::array<Ticks, 100> _buckets{};
    std::array<Slot, 16> _history;
    unsigned _slotNumber = 0;
    Ticks _slotStart = 0;
};

} // namespace Common::channel
