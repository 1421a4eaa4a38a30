#include "rtc/media/rate/LostRecorder.h"

#include "rtc/media/rate/RateTrace.h"

namespace qivmme {

void LostRecorder::Add(uint32_t cumulativeLost, uint32_t extendedHighestSeq, int64_t nowMs) {
    while (!_samples.empty() && _samples.front().timeMs + WindowMs < nowMs)
        _samples.pop_front();
    _samples.push_back({nowMs, cumulativeLost, extendedHighestSeq});
}

uint32_t LostRecorder::LossPercent() const {
    if (_samples.size() < 2)
        return 0;
    const Sample& oldest = _samples.front();
    const Sample& newest = _samples.back();
    const uint32_t lost = newest.lost - oldest.lost;
    uint32_t percent = 0;
    // Packets that come late make the count fall, even below zero.
    if (static_cast<int32_t>(lost) > 0 && newest.highestSeq != oldest.highestSeq)
        percent = lost * 100 / (newest.highestSeq - oldest.highestSeq);
    if (_traceId)
        RtpTrace{*_traceId}(TraceDebug, "lost recorder %d in %dms %d/%d %d/%d", percent, WindowMs, newest.lost,
                            oldest.lost, newest.highestSeq, oldest.highestSeq);
    return percent;
}

} // namespace qivmme
