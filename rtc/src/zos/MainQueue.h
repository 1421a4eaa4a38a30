#pragma once

#include <chrono>
#include <functional>

namespace rtc {

/// What the runtime asks of the loop that runs its host's main thread. Any thread may call it; work runs on the
/// loop's thread, and never inside the call that hands it over.
class MainQueue {
public:
    using Work = std::function<void()>;

    virtual ~MainQueue() = default;

    /// Work runs in the order in which it was posted.
    virtual void post(Work work) = 0;
    /// A one-shot timer: runs `work` when monotonicTime() has reached `time`.
    virtual void postAt(std::chrono::nanoseconds time, Work work) = 0;
    /// Whether the caller is on the loop's thread.
    virtual bool isCurrent() const = 0;
};

} // namespace rtc
