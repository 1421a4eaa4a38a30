#include "rtc/src/client/qod/JamVerdict.h"

namespace rtc::qod {
namespace {

/// Later the way out may have become narrow too.
constexpr Ms FreeForMs = 2000;
/// What we hear of the way out has itself waited in the queue of the way in, and may have been lost once. If nothing
/// comes for longer, it is a jam.
constexpr Ms PatienceMs = 700;

} // namespace

void JamVerdict::onArrival(Ms transit, Ms sent, std::optional<Ms> fullSince, Ms now) {
    _isWayOutFull = _waitingTime.of(transit, now) >= FullQueueMs;
    if (_isWayOutFull)
        _lastFree.reset();
    else if (fullSince && sent >= *fullSince)
        _lastFree = now;
}

Jam JamVerdict::judge(bool isWayInJammed, Ms now) {
    if (!isWayInJammed || (_lastFree && now - *_lastFree < FreeForMs)) {
        _possibleSince.reset();
        return Jam::None;
    }
    if (!_possibleSince)
        _possibleSince = now;
    // Another doubt, while the queue drains, would hold back the smaller pictures.
    if (_isWayOutFull)
        _possibleSince = now - PatienceMs;
    return now - *_possibleSince >= PatienceMs ? Jam::Certain : Jam::Possible;
}

} // namespace rtc::qod
