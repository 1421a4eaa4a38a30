#include "tests/app/support/clock/JointClock.h"

#include "tests/app/support/Await.h"

namespace support {

using namespace std::chrono;

void JointClock::advance(milliseconds span, milliseconds step) {
    for (; span > 0ms; span -= step) {
        step = std::min(step, span);
        _owedToPeers += step;
        if (const seconds whole = floor<seconds>(_owedToPeers); whole > 0s) {
            for (const auto& advancePeer : _peers)
                advancePeer(whole);
            _owedToPeers -= whole;
        }
        _stack.advance(step);
        _app.advance(step);
        drainMainQueue();
    }
}

} // namespace support
