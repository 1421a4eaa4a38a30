#include "rtc/src/client/qod/UploadProber.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms ShortestTick = 20;
constexpr Ms LongestTick = 100;

} // namespace

Ms UploadProber::tick(uint32_t targetBps, Ms now) {
    if (!enabled)
        return 0;
    if (_probedBps > targetBps)
        _pause = params.smallInterval;
    if (!_detecting && (!_since || now > *_since + _pause)) {
        _firstPhase = !_since;
        _since = now;
        _detecting = true;
        _probedBps = 0;
    }
    if (!_detecting || (_lastTick && now < *_lastTick + ShortestTick))
        return 0;

    const Ms elapsed = _lastTick ? std::min(now - *_lastTick, LongestTick) : ShortestTick;
    _lastTick = now;
    if (goesOn(targetBps, now)) {
        _probedBps = targetBps;
        return elapsed;
    }
    _detecting = false;
    _since = now;
    _pause = _probedBps > targetBps ? params.smallInterval : params.largeInterval;
    return 0;
}

bool UploadProber::goesOn(uint32_t targetBps, Ms now) const {
    if (_probedBps > targetBps)
        return false;
    const Ms age = now - *_since;
    if (_firstPhase && age < params.firstTime && std::max(requiredBps, params.firstMaxBitrate) >= targetBps)
        return true;
    return requiredBps >= targetBps && age < params.maxTime;
}

} // namespace rtc::qod
