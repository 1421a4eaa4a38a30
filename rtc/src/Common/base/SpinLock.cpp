#include "Common/SpinLock.h"

#include <chrono>
#include <thread>

namespace Common {

void spinWait(int turn) noexcept {
    constexpr int BusyTurns = 32;
    constexpr int YieldingTurns = 1000;
    // A holder that takes this long has lost its processor, perhaps to us.
    if (turn >= YieldingTurns)
        std::this_thread::sleep_for(std::chrono::microseconds(50));
    else if (turn >= BusyTurns)
        std::this_thread::yield();
}

} // namespace Common
