#include "rtc/media/rate/FrameDropper.h"

#include <algorithm>

namespace qivmme {
namespace {

/// The backlog from which on frames are dropped, and the most that is remembered.
constexpr double ToleratedMs = 500;
constexpr double MaxBacklogMs = 1500;

} // namespace

void FrameDropper::setRate(uint32_t kbps) {
    _kbps = kbps;
    // At a much lower rate it would take long to drain what is a moment's backlog at the old one.
    _bits = std::min(_bits, bitsIn(MaxBacklogMs));
}

void FrameDropper::addFrame(size_t bytes, bool keyFrame) {
    double bits = 8.0 * static_cast<double>(bytes);
    // A key frame is large by nature, and the picture should not freeze after every one.
    if (keyFrame)
        bits = std::min(bits, bitsIn(ToleratedMs / 2));
    _bits = std::min(_bits + bits, bitsIn(MaxBacklogMs));
}

bool FrameDropper::shouldDrop(int64_t nowMs) {
    _bits = std::max(_bits - bitsIn(static_cast<double>(nowMs - _drainedAtMs)), 0.0);
    _drainedAtMs = nowMs;
    const bool drop = _kbps > 0 && _bits > bitsIn(ToleratedMs);
    _dropShare += 0.05f * ((drop ? 1.f : 0.f) - _dropShare);
    return drop;
}

} // namespace qivmme
