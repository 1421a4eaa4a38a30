#include "rtc/src/client/qod/JamDetector.h"

#include <algorithm>

namespace rtc::qod {
namespace {

/// Longer than from one report to the next.
constexpr Ms SilenceMs = 250;
constexpr Ms FullQueueMs = 100;
/// No packet waits for so long: one of the clocks has been set.
constexpr Ms ImpossibleQueueMs = 5000;
/// When nothing arrives at all, it is an outage.
constexpr Ms OldPacketMs = 100;
/// By then the queues have drained, and the peer's limits have followed.
constexpr Ms RecoveryMs = 1000;
constexpr Ms PeriodMs = 10'000;

} // namespace

void JamDetector::onPacket(Ms transit, Ms now) {
    if (now - _periodStart >= PeriodMs) {
        _least = {transit, _least[0]};
        _periodStart = now;
    }
    _least[0] = std::min(_least[0], transit);
    if (transit - std::min(_least[0], _least[1]) > ImpossibleQueueMs)
        _least = {transit, transit};
    _queue = transit - std::min(_least[0], _least[1]);
    _lastPacket = now;
}

bool JamDetector::isJammed(Ms now) {
    if (_lastReport && now - *_lastReport >= SilenceMs && _queue >= FullQueueMs && now - _lastPacket < OldPacketMs)
        _lastJam = now;
    return _lastJam && now - *_lastJam < RecoveryMs;
}

} // namespace rtc::qod
