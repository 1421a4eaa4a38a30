#pragma once

#include "rtc/src/util/Result.h"

#include <any>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

// A task runs procedures and messages one after another, in the order in which they were queued: on a thread of its
// own or, when it is passive, one per turn of the main queue. Any thread may call these functions; all of them fail
// while the runtime is stopped.

using ZOS_TASK_ID = uint32_t;

inline constexpr ZOS_TASK_ID ZOS_TASK_NONE = -1;
/// Runs timer procedures, and is the sender of timeout messages.
inline constexpr ZOS_TASK_ID ZOS_TASK_TIMER = 14;
inline constexpr ZOS_TASK_ID ZOS_TASK_MAIN = 15;
inline constexpr ZOS_TASK_ID ZOS_TASK_FIRST_MODULE = 240;

struct ZOS_MSG {
    ZOS_TASK_ID sender = ZOS_TASK_NONE;
    uint32_t type = 0;
    std::any data{};

    /// The data, or null when it is no T.
    template <class T>
    const T* get() const {
        return std::any_cast<T>(&data);
    }
};

struct ZOS_TASK {
    /// Unique, and at most 8 characters.
    std::string name;
    /// A hint at how much may come to wait. Every queue takes at least 100,000 procedures and messages.
    size_t queueSize = 0;
    bool ownThread = false;
    /// Runs inside the start, before anything that is queued, so it must not wait for the task. A result other than
    /// ZOS_OK fails the start.
    std::function<int(ZOS_TASK_ID)> init{};
    /// Runs inside the stop, after the task's last work.
    std::function<void(ZOS_TASK_ID)> exit{};
    /// A task without one takes procedures only.
    std::function<void(const ZOS_MSG&)> onMessage{};
};

/// Sets `id` before the task runs anything, and to ZOS_TASK_NONE on failure.
int Zos_ModTaskStart(ZOS_TASK task, ZOS_TASK_ID& id);
/// Drops what is queued, waits for the work in hand (unless called from it), and runs the exit procedure. Don't hold a
/// lock that this work may want.
int Zos_ModTaskStop(ZOS_TASK_ID id);

/// Holds a task's recursive mutex, which is for its module's use: the runtime never takes it.
class [[nodiscard]] ZOS_TASK_LOCK {
public:
    explicit ZOS_TASK_LOCK(std::shared_ptr<std::recursive_mutex> mutex) : _mutex(std::move(mutex)) {
        if (_mutex)
            _mutex->lock();
    }
    ~ZOS_TASK_LOCK() {
        if (_mutex)
            _mutex->unlock();
    }
    ZOS_TASK_LOCK(const ZOS_TASK_LOCK&) = delete;
    ZOS_TASK_LOCK& operator=(const ZOS_TASK_LOCK&) = delete;

    /// False for an unknown task.
    explicit operator bool() const { return _mutex != nullptr; }

private:
    std::shared_ptr<std::recursive_mutex> _mutex;
};

ZOS_TASK_LOCK Zos_ModTaskLock(ZOS_TASK_ID id);

/// Queues the procedure.
int Zos_ModPerform(ZOS_TASK_ID id, std::function<void()> procedure);
/// Runs the procedure on the task and waits for it; at once when the caller is on the task's thread. Fails, with the
/// procedure never run, when that task or the caller's own is stopped first; also when the procedure throws.
int Zos_ModPerformX(ZOS_TASK_ID id, const std::function<void()>& procedure);

/// Queues a message for the receiver's message procedure.
int Zos_MsgSendX(ZOS_TASK_ID sender, ZOS_TASK_ID receiver, uint32_t type, std::any data = {});
