#pragma once

#include "rtc/media/api/VideoTypes.h"

#include <algorithm>

namespace qivmme {

constexpr int BaseLevel = 1;
constexpr int TopLevel = 15;

/// For each spatial layer the highest temporal level that is wanted; 0 for none.
class SendLevels {
public:
    /// What `word` asks of layers that don't exist is asked of the highest that does.
    SendLevels(uint32_t word, int layers) {
        for (int i = 0; i < static_cast<int>(MaxSpatialLayers); ++i, word >>= 8) {
            int& level = _levels[static_cast<size_t>(std::min(i, layers - 1))];
            level = std::max(level, std::min(static_cast<int>(word & 0xFF), TopLevel));
        }
    }

    int of(int layer) const { return _levels[static_cast<size_t>(layer)]; }

    /// -1 when none is wanted.
    int highestLayer() const {
        int layer = MaxSpatialLayers - 1;
        while (layer >= 0 && of(layer) == 0)
            --layer;
        return layer;
    }

    uint32_t word() const { return static_cast<uint32_t>(of(0) | of(1) << 8 | of(2) << 16 | of(3) << 24); }

private:
    std::array<int, MaxSpatialLayers> _levels{};
};

/// Passes the frames of one spatial layer up to a temporal level. A higher one takes effect at the next frame of the
/// lowest level, since the frames before that depend on some that were not sent.
class LevelGate {
public:
    bool admits(int level, int wanted) {
        _inForce = level == BaseLevel ? wanted : std::min(_inForce, wanted);
        return level <= _inForce;
    }

private:
    int _inForce = 0;
};

} // namespace qivmme
