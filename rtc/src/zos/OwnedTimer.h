#pragma once

#include "rtc/src/zos/Timer.h"

#include <chrono>

namespace rtc {

/// A timer that ends with its owner. Its procedure runs on the given task, and at most one expiry waits there.
///
/// Once `stop`, a new start or the destructor has returned, the old procedure doesn't begin any more. None of them
/// waits for one that has begun on another thread: an owner that lives on the timer's task may capture `this`, any
/// other captures a weak pointer or an id. The object has no lock; its owner guards it like any other member.
class OwnedTimer {
public:
    using Procedure = std::function<void()>;

    OwnedTimer() = default;
    ~OwnedTimer() { stop(); }
    OwnedTimer(OwnedTimer&& other) noexcept;

    /// Both replace what was running, and give false while the runtime is stopped. The time is rounded up to 10 ms.
    bool startOnce(ZOS_TASK_ID task, std::chrono::milliseconds delay, Procedure procedure);
    bool startPeriodic(ZOS_TASK_ID task, std::chrono::milliseconds period, Procedure procedure);
    void stop();

    /// True from the start until it is stopped or, for one that fires once, until its procedure begins.
    bool isRunning() const;

private:
    struct Run;

    bool start(ZOS_TASK_ID task, ZOS_TIMER_MODE mode, std::chrono::milliseconds length, Procedure procedure);

    std::shared_ptr<Run> _run;
};

} // namespace rtc
