#include "rtc/src/client/qod/JamDetector.h"

namespace rtc::qod {
namespace {

/// Longer than from one report to the next.
constexpr Ms SilenceMs = 250;
/// A queue that stands for less may be that of a single frame.
constexpr Ms StandingMs = 250;
/// When nothing arrives at all, it is an outage.
constexpr Ms OldPacketMs = 100;
/// By then the queues have drained, and the peer's limits have followed.
constexpr Ms RecoveryMs = 1000;

} // namespace

void JamDetector::onPacket(Ms transit, Ms now) {
    if (_waitingTime.of(transit, now) < FullQueueMs)
        _fullSince.reset();
    else if (!_fullSince)
        _fullSince = now;
    _lastPacket = now;
}

bool JamDetector::isJammed(Ms now) {
    const bool isSilent = _lastReport && now - *_lastReport >= SilenceMs;
    const bool isFull = _fullSince && now - *_fullSince >= StandingMs && now - _lastPacket < OldPacketMs;
    if (isSilent && isFull)
        _lastJam = now;
    return _lastJam && now - *_lastJam < RecoveryMs;
}

} // namespace rtc::qod
