#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <optional>

namespace peers {

/// An endless TCP transfer of somebody who shares a link. It sends ever more until the queue overflows, and then half
/// as much, as Reno does.
class TcpTransfer {
public:
    static constexpr size_t SegmentBytes = 1500;

    /// Puts a segment into the queue. Gives the time at which its acknowledgement comes back, or nothing if it is lost.
    using Send = std::function<std::optional<double>()>;

    /// Call it often.
    void run(double nowMs, const Send& send);

private:
    struct Segment {
        double sentMs = 0;
        std::optional<double> acknowledgedMs;
    };

    void takeAcknowledged(double nowMs);

    std::deque<Segment> _underWay;
    /// In segments.
    double _window = 10;
    std::optional<double> _lastFallMs;
};

} // namespace peers
