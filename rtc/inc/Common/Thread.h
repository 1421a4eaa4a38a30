#pragma once

#include "Common/Shared.h"

#include <functional>

namespace Common {

/// Runs `body` on a new, detached thread; false when the system has none to give. A `priority` of 0 is the default;
/// another is a wish that the system may ignore.
bool createThread(int priority, std::function<void()> body);

/// Gives up the processor; a framework thread is reported as blocked.
void yield();

/// Marks the calling thread, for as long as this lives, as doing work that an application's shutdown waits for: code
/// that is called back meanwhile must not wait for that shutdown in turn. The framework's own threads are always
/// marked.
class FrameworkWork {
public:
    FrameworkWork() noexcept;
    ~FrameworkWork();
    FrameworkWork(const FrameworkWork&) = delete;
    FrameworkWork& operator=(const FrameworkWork&) = delete;

    static bool isUnderWay() noexcept;
};

/// A thread of the framework, which learns when it is about to block. It keeps itself alive while it runs.
class Thread : public virtual Shared {
public:
    /// The caller holds a handle to this object.
    bool start(int priority = 0);
    bool isRunning() const noexcept { return _running; }

    /// Calls onBlocked() of the calling thread, if that is one of these and isn't inside onBlocked() already.
    static void reportBlocked(bool sleeping);

protected:
    virtual void run() = 0;

    /// Called in the thread itself before it sleeps (`sleeping`), waits for an Event or a RecMutex, or yields. The
    /// locks that the thread holds at that moment stay held.
    virtual void onBlocked(bool /*sleeping*/) {}

private:
    std::atomic<bool> _running = false;
};

} // namespace Common
