#pragma once

#include "rtc/src/Common/transport/Peak.h"
#include "rtc/src/Common/transport/Statistics.h"
#include "rtc/src/Common/transport/WorkQueue.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <optional>

namespace Common {

/// The processor threads and their queue. At most a set number of them work at a time; one that blocks no longer
/// counts, so that another takes over. Threads are started when work needs them.
class ProcessorPool : public virtual Shared {
public:
    ProcessorPool();
    ~ProcessorPool() override;

    void setLimits(int maxWorking, int maxThreads);

    /// Until then work waits.
    void start();
    /// Returns when the queue has run dry and the threads have ended.
    void stop();
    /// Stops without a start: the jobs that waited for one are dropped.
    void abandon();
    bool isStopped() const { return _state == State::Stopped; }

    /// False once stopped.
    bool addExecute(Handle<ExecuteBase> job);
    /// Once stopped, the event is processed on this thread.
    void addEvent(EventArray& target, Handle<EventBase> event, bool urgent);
    /// Processes the event on this thread, if that saves a hand-over and overtakes nothing.
    bool tryRunHere(EventArray& target, EventBase& event);

    /// Ends the spare threads that have long been idle, and tries again to start one that could not be.
    void schd();
    void publish(Statistics& statistics);

private:
    class Processor;
    using Lock = std::unique_lock<std::mutex>;
    enum class State { Waiting, Running, Stopped };

    void serve(Processor& processor);
    bool takeWork(Processor& processor, Work& work);
    void finishTurn(Work& work, Lock& lock);
    bool park(Processor& processor, Lock& lock);
    void setWorking(Processor& processor, bool working);
    void onBlocked(Processor& processor);
    void dispatchAndUnlock(Lock& lock);
    void startThreadAndUnlock(Lock& lock);
    void seeToEventsAndUnlock(Lock& lock);
    void dismissLongestIdle();
    Processor* ownProcessor() const;

    std::mutex _mutex;
    std::condition_variable _quiet; ///< for `stop`: a thread has stopped working or has ended
    WorkQueue _queue;
    std::atomic<State> _state = State::Waiting;
    int _maxWorking = 1;
    int _maxThreads = 10000;
    int _threads = 0;
    int _working = 0;                    ///< threads that are neither parked nor blocked
    size_t _called = 0;                  ///< those of them that are on their way to the queue
    std::deque<Handle<Processor>> _idle; ///< the longest idle first
    std::optional<unsigned> _startFailedTicks;
    Peak _threadPeak;
};

} // namespace Common
