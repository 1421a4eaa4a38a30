#include "rtc/media/rtp/ImpairedLink.h"

#include <algorithm>

namespace qivmme::rtp {
namespace {

constexpr size_t LongestQueue = 1000;
/// Enough for the next packets to overtake.
constexpr int64_t OutOfOrderDelayMs = 50;

} // namespace

std::optional<int64_t> ImpairedLink::arrivalMs(size_t bytes, int64_t nowMs) {
    auto passedMs = static_cast<double>(nowMs);
    while (!_queue.empty() && _queue.front() <= passedMs)
        _queue.pop();
    if (chance(_limits.lossPercent) ||
        _queue.size() >= (_limits.maxQueuedPackets != 0 ? _limits.maxQueuedPackets : LongestQueue))
        return {};
    if (_limits.bitsPerSecond != 0) {
        passedMs = (_queue.empty() ? passedMs : _queue.back()) + double(bytes) * 8000 / _limits.bitsPerSecond;
        _queue.push(passedMs);
    }
    const auto jitterMs = static_cast<int64_t>(_random() % (uint64_t{_limits.jitterMs} + 1));
    _lastArrivalMs = std::max(_lastArrivalMs, static_cast<int64_t>(passedMs) + _limits.delayMs + jitterMs);
    return _lastArrivalMs + (chance(_limits.outOfOrderPercent) ? OutOfOrderDelayMs : 0);
}

} // namespace qivmme::rtp
