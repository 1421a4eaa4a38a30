#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>
#include <utility>

namespace qivmme::audio {

/// Ends the sleep of all threads that wait for it.
class WakeUp {
public:
    void signal() {
        const std::lock_guard lock(_mutex);
        ++_signals;
        _signalled.notify_all();
    }

    /// Returns at once for a signal that has come since this thread last saw one. `seen` is its own count.
    void wait(const std::stop_token& stop, std::chrono::nanoseconds longest, unsigned& seen) {
        std::unique_lock lock(_mutex);
        _signalled.wait_for(lock, stop, longest, [&] { return std::exchange(seen, _signals) != _signals; });
    }

private:
    std::mutex _mutex;
    std::condition_variable_any _signalled;
    unsigned _signals = 0;
};

} // namespace qivmme::audio
