#pragma once

#include "rtc/src/Channel/Units.h"

#include <utility>

namespace Common::channel {

/// Tells an outage of the path from congestion, and what it has touched. A congested path lets something through; one
/// that leaves reliable data unanswered for a second is out.
class Outage {
public:
    explicit Outage(Ticks now) : _heardAt(now), _lastOut(now - 1) {}

    /// For how long data has been waiting with no news from the peer. To be told in every pass, and before onHeard().
    /// True when an outage has just ended.
    bool watch(int unansweredMs, Ticks now) {
        const bool wasOut = std::exchange(_isOut, unansweredMs >= Shortest);
        if (_isOut)
            _lastOut = now;
        return wasOut && !_isOut;
    }

    /// Anything has arrived from the peer.
    void onHeard(Ticks now) { _owesRepeat |= now - std::exchange(_heardAt, now) >= Shortest && _isOut; }

    /// Such a packet was sent before the path was back. When it arrives, or that it is lost, says nothing of what the
    /// path carries, how long it takes, or how it reorders.
    bool hasTouched(Ticks sentAt, Ticks now) const { return now - sentAt >= now - _lastOut; }

    /// The peer is heard again, so the next repeat doesn't wait for a time-out that has grown long.
    bool owesRepeat() const { return _owesRepeat; }
    void onRepeat() { _owesRepeat = false; }

private:
    static constexpr int Shortest = 1000;

    bool _isOut = false;
    bool _owesRepeat = false;
    Ticks _heardAt;
    Ticks _lastOut;
};

} // namespace Common::channel
