#pragma once

#include "rtc/src/Channel/Units.h"

#include <array>
#include <optional>

namespace Common::channel {

/// Tells the loss that a path always has (its level) from loss that is rising above it. All in per mille of bytes.
class LossEstimator {
public:
    struct Figures {
        int newest = 0;
        int shortAverage = 0;
        int longAverage = 0;
        int level = 0; ///< where the two averages last crossed
        int previousLevel = 0;
        int levelCount = 0;
        int largestExcess = 0;     ///< over the level
        int accumulatedExcess = 0; ///< over the long average, since the last crossing
    };

    /// A packet whose fate is settled, in the order of sending.
    void add(Ticks sentAt, int bodySize, bool lost);

    const Figures& figures() const { return _figures; }

private:
    struct Window {
        Ticks start;
        int64_t packets = 0;
        int64_t bytes = 0;
        int64_t lostBytes = 0;
    };

    void addValue(int value);
    int average(int count) const;

    std::optional<Window> _window;
    std::array<int, 6> _history{}; ///< newest first
    Figures _figures;
};

} // namespace Common::channel
