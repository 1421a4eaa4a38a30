#include "rtc/external/src/Client/core/RefusedCalls.h"

namespace Client {
namespace {

constexpr unsigned LongestWait = 12'000;

} // namespace

void RefusedCalls::repeat() {
    for (const auto& [call, age] : std::exchange(_waiting, {}))
        _core.afterUnlock([call = call] { call->repeat(); });
}

void RefusedCalls::expire() {
    endAfter(LongestWait);
}

void RefusedCalls::endAfter(unsigned wait) {
    while (!_waiting.empty() && _waiting.front().second.elapsed() >= wait) {
        _core.afterUnlock([call = _waiting.front().first] { call->conclude(); });
        _waiting.erase(_waiting.begin());
    }
}

} // namespace Client
