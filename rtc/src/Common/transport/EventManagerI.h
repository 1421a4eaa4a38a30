#pragma once

#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/CallCache.h"
#include "rtc/src/Common/transport/CallCounters.h"
#include "rtc/src/Common/transport/ProcessorPool.h"
#include "rtc/src/Common/transport/RunningCalls.h"

#include <utility>

namespace Common {

/// Runs an application's work off the poll thread: the events of its connections, and jobs. It also keeps the call
/// cache and the call statistics. Any thread may use it.
class EventManagerI : public virtual Shared {
public:
    explicit EventManagerI(const Handle<AppContext>& context);

    /// Work that was added before the first activation has waited for it.
    void activate() { _pool->start(); }
    /// Every 10 ms.
    void schd();
    /// Reads the "EventManager.*" settings and publishes the statistics.
    void applyConfigs();
    /// Returns when all work is done and the processors have ended. It may be activated again.
    void shutdown() { _pool->stop(); }
    bool isStopped() { return _pool->isStopped(); }
    /// For good, after `shutdown` or without an activation: drops the jobs that wait and the call cache.
    void close();

    /// False, and the job is not taken, while it is stopped.
    bool addExecute(const Handle<ExecuteBase>& job) { return _pool->addExecute(job); }
    /// Runs a function as a job; while it is stopped, here and now.
    template <class Function>
    void post(Function function);

    /// No event is ever lost: while it is stopped they are processed on the thread that adds them, so hold no lock.
    void addEvent(EventArray& target, Handle<EventBase> event, bool urgent) {
        _pool->addEvent(target, std::move(event), urgent);
    }
    /// Processes the event on this thread, unless the target has others or this is a processor, which will soon come
    /// to it anyway.
    bool tryRunHere(EventArray& target, EventBase& event) { return _pool->tryRunHere(target, event); }

    void agentCallStarted() { _agentCalls.started(); }
    void agentCallFinished(int result, unsigned periodMs) { _agentCalls.finished(result, periodMs); }
    CallCounters& serverCalls() { return _serverCalls; }
    CallCache& callCache() { return _callCache; }
    RunningCalls& runningCalls() { return _runningCalls; }

private:
    const Handle<AppContext> _context;
    const Handle<ProcessorPool> _pool;
    CallCache _callCache;
    RunningCalls _runningCalls;
    CallCounters _serverCalls;
    CallCounters _agentCalls;
};

template <class Function>
void EventManagerI::post(Function function) {
    struct Job final : ExecuteBase {
        explicit Job(Function f) : function(std::move(f)) {}
        void execute() override { function(); }
        Function function;
    };
    const Handle<ExecuteBase> job = makeHandle<Job>(std::move(function));
    if (!addExecute(job))
        job->execute();
}

} // namespace Common
