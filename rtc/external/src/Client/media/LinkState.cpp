#include "rtc/external/src/Client/media/LinkState.h"

#include <algorithm>

namespace Client {
namespace {

constexpr int MaxTries = 3;
constexpr int64_t RepeatMs = 1000;
constexpr int64_t LongestPatienceMs = 60'000;

} // namespace

bool LinkState::begin(bool isEarly, std::optional<int64_t> silentMs) {
    if (_phase == Phase::Up && isRenewalDue(silentMs))
        _phase = Phase::Renewing;
    else if (_phase == Phase::Away && _resting.elapsed() >= _restMs)
        _phase = Phase::Calling;
    else
        return false;
    if (isEarly)
        _tries = 0;
    return true;
}

// A peer that has been heard reports every 1 to 3 seconds. But reports get lost, and where the peer is another client,
// it may have left.
bool LinkState::isRenewalDue(std::optional<int64_t> silentMs) {
    if (!silentMs)
        return false;
    const int64_t restingMs = _resting.elapsed();
    if (*silentMs < restingMs)
        _restMs = _patienceMs = FirstPatienceMs;
    return std::min(*silentMs, restingMs) >= _restMs;
}

bool LinkState::succeed() {
    _known = true;
    _tries = 0;
    if (_phase == Phase::Overtaken) {
        rest(Phase::Away, 0);
        return false;
    }
    if (_phase == Phase::Renewing)
        losePatience();
    rest(Phase::Up, _patienceMs);
    return true;
}

void LinkState::fail(bool isOfNetwork) {
    if (_phase == Phase::Renewing) {
        if (!isOfNetwork)
            losePatience();
        rest(Phase::Up, isOfNetwork ? RepeatMs : _patienceMs);
    } else if (isOfNetwork && _known) {
        rest(Phase::Away, RepeatMs);
    } else {
        _tries = isOfNetwork ? _tries + 1 : MaxTries;
        rest(_tries < MaxTries ? Phase::Away : Phase::GivenUp, 0);
    }
}

void LinkState::losePatience() {
    _patienceMs = std::min(2 * _patienceMs, LongestPatienceMs);
}

void LinkState::lose() {
    if (_phase == Phase::Renewing)
        _phase = Phase::Calling;
    else if (_phase == Phase::Up)
        rest(Phase::Away, 0);
}

void LinkState::onNetworkChanged() {
    _tries = 0;
    _patienceMs = FirstPatienceMs;
    if (_phase == Phase::Calling || _phase == Phase::Renewing)
        _phase = Phase::Overtaken;
    else if (_phase != Phase::Overtaken)
        rest(Phase::Away, 0);
}

void LinkState::rest(Phase phase, int64_t ms) {
    _phase = phase;
    _restMs = ms;
    _resting.restart();
}

} // namespace Client
