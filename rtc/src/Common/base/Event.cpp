#include "Common/Sync.h"
#include "Common/Thread.h"

#include <chrono>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

// An event lies between every call and its answer. With a mutex and a condition, the woken thread would first run into
// the mutex of its waker; so this is one word and the kernel's wait on it.
namespace Common {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::uint32_t MaxSignals = 8;
constexpr std::uint32_t OneWaiter = 0x100;

std::uint32_t signals(std::uint32_t state) {
    return state % OneWaiter;
}

void waitWhileEqual(std::atomic<std::uint32_t>& word, std::uint32_t value, const timespec* limit) {
    syscall(SYS_futex, &word, FUTEX_WAIT_PRIVATE, value, limit, nullptr, 0);
}

// False, without waiting, once the deadline has passed.
bool waitWhileEqual(std::atomic<std::uint32_t>& word, std::uint32_t value, Clock::time_point deadline) {
    const long long left = std::chrono::nanoseconds(deadline - Clock::now()).count();
    if (left <= 0)
        return false;
    const timespec limit{left / std::nano::den, left % std::nano::den};
    waitWhileEqual(word, value, &limit);
    return true;
}

} // namespace

void Event::set() noexcept {
    std::uint32_t state = _state.load();
    while (!_state.compare_exchange_weak(state, signals(state) < MaxSignals ? state + 1 : state)) {
    }
    // The event may be gone by now; the kernel takes its address only as a name.
    if (state >= OneWaiter)
        syscall(SYS_futex, &_state, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

bool Event::tryTake() noexcept {
    std::uint32_t state = _state.load();
    while (signals(state) > 0 && !_state.compare_exchange_weak(state, state - 1)) {
    }
    return signals(state) > 0;
}

bool Event::wait(int ms) {
    if (tryTake())
        return true;
    Thread::reportBlocked(false);

    const Clock::time_point deadline = ms < 0 ? Clock::time_point() : Clock::now() + std::chrono::milliseconds(ms);
    _state += OneWaiter;
    bool taken = false;
    while (!(taken = tryTake())) {
        const std::uint32_t unsignalled = _state.load() / OneWaiter * OneWaiter;
        if (ms < 0)
            waitWhileEqual(_state, unsignalled, nullptr);
        else if (!waitWhileEqual(_state, unsignalled, deadline))
            break;
    }
    _state -= OneWaiter;
    return taken;
}

} // namespace Common
