#pragma once

#include <atomic>

namespace Common {

/// One back-off step while spinning on a lock that is held for a few instructions only. It doesn't count as blocking
/// (Thread::onBlocked), since that hook needs handles and strings itself.
void spinWait(int turn) noexcept;

/// Guards a few words. Never call out while holding it.
class SpinLock {
public:
    void lock() noexcept {
        for (int turn = 0; _held.exchange(true, std::memory_order_acquire); ++turn)
            spinWait(turn);
    }
    void unlock() noexcept { _held.store(false, std::memory_order_release); }

private:
    std::atomic<bool> _held = false;
};

} // namespace Common
