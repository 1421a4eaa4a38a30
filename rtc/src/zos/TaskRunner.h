#pragma once

#include "rtc/src/zos/LoopThread.h"
#include "rtc/src/zos/Task.h"

#include <condition_variable>
#include <deque>
#include <stop_token>

namespace rtc {

/// One task: a queue of work, of which one item runs in each turn of the main loop or of the task's own thread.
class TaskRunner : public std::enable_shared_from_this<TaskRunner> {
public:
    using Work = MainQueue::Work;

    enum class Limit { Obey, Ignore };

    TaskRunner(ZOS_TASK definition, const std::shared_ptr<MainQueue>& mainQueue);

    const ZOS_TASK& definition() const { return _definition; }
    const std::shared_ptr<std::recursive_mutex>& moduleMutex() const { return _moduleMutex; }

    /// Starts running work. Work that was posted earlier has been queued.
    void open();
    /// Afterwards nothing runs, but for the work that called it. False, at once, for all but the first call.
    bool close();

    /// False when the task is closed or its queue is full.
    bool post(Work work, Limit limit = Limit::Obey);
    void postAt(std::chrono::nanoseconds time, Work work);
    /// Posts and waits; false when the work will never run.
    bool call(const Work& work);

private:
    void requestTurn();
    void takeTurn();

    const ZOS_TASK _definition;
    const std::shared_ptr<std::recursive_mutex> _moduleMutex = std::make_shared<std::recursive_mutex>();
    std::unique_ptr<LoopThread> _thread;
    const std::shared_ptr<MainQueue> _loop;
    std::stop_source _closed;

    std::mutex _mutex;
    std::condition_variable _idle;
    std::deque<Work> _waiting;
    bool _open = false;
    /// More than one when work runs the host's loop from within.
    unsigned _running = 0;
};

} // namespace rtc
