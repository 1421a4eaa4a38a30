#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <thread>

namespace Common {

/// A recursive mutex, for std::lock_guard and std::unique_lock. A thread that has to wait for it is reported as
/// blocked (Thread::onBlocked).
class RecMutex {
public:
    void lock() {
        if (!try_lock()) [[unlikely]]
            waitAndLock();
    }

    bool try_lock() noexcept {
        if (!isHeld()) {
            if (!_mutex.try_lock())
                return false;
            _owner.store(std::this_thread::get_id(), std::memory_order_relaxed);
        }
        ++_levels;
        return true;
    }

    /// An unlock by a thread that is not the owner is logged and ignored.
    void unlock();

    /// Lets go of every level and tells how many there were; by another thread than the owner, it is reported and 0.
    int unlockAll();
    void lockAll(int levels);

    /// Whether the calling thread holds it.
    bool isHeld() const noexcept { return _owner.load(std::memory_order_relaxed) == std::this_thread::get_id(); }

private:
    void waitAndLock();

    std::mutex _mutex;
    std::atomic<std::thread::id> _owner;
    int _levels = 0;
};

/// Lets go of a held mutex entirely for as long as it lives, to call someone else's code.
class ScopedUnlock {
public:
    explicit ScopedUnlock(RecMutex& mutex) : _mutex(mutex), _levels(mutex.unlockAll()) {}
    ~ScopedUnlock() { _mutex.lockAll(_levels); }
    ScopedUnlock(const ScopedUnlock&) = delete;
    ScopedUnlock& operator=(const ScopedUnlock&) = delete;

private:
    RecMutex& _mutex;
    const int _levels;
};

/// Counts up to eight signals. A waiter may destroy the event as soon as it has its signal.
class Event {
public:
    static constexpr int Forever = -1;

    /// Adds a signal and wakes one waiter; it makes no system call when nobody waits.
    void set() noexcept;

    /// Takes a signal; false when `ms` of real time pass without one. A thread that finds none is reported as blocked.
    bool wait(int ms = Forever);

private:
    bool tryTake() noexcept;

    std::atomic<std::uint32_t> _state = 0; // the signals in the low byte, the waiters above it
};

} // namespace Common
