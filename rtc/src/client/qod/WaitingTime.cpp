#include "rtc/src/client/qod/WaitingTime.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms PeriodMs = 10'000;
/// No packet waits for so long: one of the clocks has been set.
constexpr Ms ImpossibleMs = 5000;

} // namespace

Ms WaitingTime::of(Ms transit, Ms now) {
    if (now - _periodStart >= PeriodMs) {
        _least = {transit, _least[0]};
        _periodStart = now;
    }
    _least[0] = std::min(_least[0], transit);
    if (transit - std::min(_least[0], _least[1]) > ImpossibleMs)
        _least = {transit, transit};
    return transit - std::min(_least[0], _least[1]);
}

} // namespace rtc::qod
