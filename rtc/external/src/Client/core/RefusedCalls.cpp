#include "rtc/external/src/Client/core/RefusedCalls.h"

namespace Client {
namespace {

constexpr unsigned LongestWait = 12'000;

} // namespace

void RefusedCalls::repeat() {
    for (const auto& [agent, call, age] : std::exchange(_waiting, {}))
        _core.afterUnlock(
            [call = call, inUse = _session.hasAgent(agent)] { inUse ? call->repeat() : call->conclude(); });
}

void RefusedCalls::expire() {
    endAfter(LongestWait);
}

void RefusedCalls::endAfter(unsigned wait) {
    while (!_waiting.empty() && _waiting.front().age.elapsed() >= wait) {
        _core.afterUnlock([call = _waiting.front().call] { call->conclude(); });
        _waiting.erase(_waiting.begin());
    }
}

} // namespace Client
