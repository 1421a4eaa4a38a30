#include "Common/Log.h"
#include "Common/SpinLock.h"
#include "Common/Sync.h"
#include "Common/Thread.h"

namespace Common {

void RecMutex::waitAndLock() {
    // Most holders are gone in a moment, and being reported as blocked may cost the start of another thread.
    constexpr int PatientTurns = 34;
    for (int turn = 0; turn < PatientTurns; ++turn) {
        spinWait(turn);
        if (try_lock())
            return;
    }
    Thread::reportBlocked(false);
    _mutex.lock();
    _owner.store(std::this_thread::get_id(), std::memory_order_relaxed);
    _levels = 1;
}

void RecMutex::unlock() {
    if (!isHeld()) {
        assertPrint("0");
    } else if (--_levels == 0) {
        _owner.store({}, std::memory_order_relaxed);
        _mutex.unlock();
    }
}

int RecMutex::unlockAll() {
    const int levels = isHeld() ? std::exchange(_levels, 1) : 0;
    unlock();
    return levels;
}

void RecMutex::lockAll(int levels) {
    if (levels <= 0)
        return;
    lock();
    _levels += levels - 1;
}

} // namespace Common
