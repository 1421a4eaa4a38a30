#pragma once

#include "rtc/src/Channel/Units.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace Common::channel {

/// Tells an outage of the path from congestion, and what it has touched. A congested path lets something through; one
/// that leaves reliable data unanswered for a second, or for two of its shortest round trips, is out.
class Outage {
public:
    explicit Outage(Ticks now) : _heardAt(now), _lastOut(now - 1) {}

    /// For how long data has been waiting with no news from the peer. To be told in every pass, and before onHeard().
    /// True when an outage has just ended.
    bool watch(int unansweredMs, Ticks now) {
        const bool wasOut = std::exchange(_isOut, unansweredMs >= patienceMs());
        if (_isOut)
            _lastOut = now;
        return wasOut && !_isOut;
    }

    /// Anything has arrived from the peer.
    void onHeard(Ticks now) { _owesRepeat |= now - std::exchange(_heardAt, now) >= Ticks(patienceMs()) && _isOut; }

    /// A packet has been acknowledged. Those that an outage has touched count too: on a long path there are no others
    /// at first. The shortest time sinks at once and rises slowly, as the path may have become a longer one.
    void addRoundTrip(int ms) {
        const int before = _shortestTripMs.value_or(ms);
        _shortestTripMs = std::min(ms, before + (ms - before) / 8);
    }

    /// Such a packet was sent before the path was back. When it arrives, or that it is lost, says nothing of what the
    /// path carries, how long it takes, or how it reorders.
    bool hasTouched(Ticks sentAt, Ticks now) const { return now - sentAt >= now - _lastOut; }

    /// The peer is heard again, so the next repeat doesn't wait for a time-out that has grown long.
    bool owesRepeat() const { return _owesRepeat; }
    void onRepeat() { _owesRepeat = false; }

private:
    int patienceMs() const { return std::max(1000, 2 * _shortestTripMs.value_or(0)); }

    bool _isOut = false;
    bool _owesRepeat = false;
    Ticks _heardAt;
    Ticks _lastOut;
    std::optional<int> _shortestTripMs;
};

} // namespace Common::channel
