#include "rtc/media/rate/FrameMeter.h"

namespace qivmme {
namespace {

constexpr size_t KeptFrames = 120;
constexpr size_t MaxIntervals = 88;

} // namespace

void FrameMeter::add(size_t bytes, int64_t nowMs) {
    if (_frames.size() == KeptFrames)
        _frames.pop_back();
    _frames.push_front({nowMs, bytes});
}

float FrameMeter::frameRate(int64_t nowMs) const {
    size_t intervals = 0;
    while (intervals < MaxIntervals && intervals + 1 < _frames.size() && nowMs - _frames[intervals + 1].timeMs <= 2000)
        ++intervals;
    const int64_t spanMs = intervals == 0 ? 0 : nowMs - _frames[intervals].timeMs;
    return spanMs < 1 ? 0 : static_cast<float>(intervals) * 1000 / static_cast<float>(spanMs);
}

float FrameMeter::bitRate(int64_t nowMs) const {
    size_t bytes = 0;
    for (const Frame& frame : _frames)
        if (nowMs - frame.timeMs < 1000)
            bytes += frame.bytes;
    return 8 * static_cast<float>(bytes);
}

} // namespace qivmme
