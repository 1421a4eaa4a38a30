#include "rtc/src/Common/transport/ProcessorPool.h"

#include "Common/Log.h"
#include "Common/Sync.h"
#include "Common/Thread.h"
#include "Common/Time.h"

#include <algorithm>
#include <pthread.h>

namespace Common {
namespace {

constexpr unsigned IdleLifeMs = 180000;
constexpr unsigned StartRetryMs = 15000;

} // namespace

class ProcessorPool::Processor final : public Thread {
public:
    enum class Doing { Nothing, Events, Job };

    explicit Processor(ProcessorPool& pool) : pool(&pool) {}

    static inline thread_local Processor* current = nullptr;

    const Handle<ProcessorPool> pool;
    Event wake;
    /// The thread's own; `Nothing` too once it has been replaced.
    Doing doing = Doing::Nothing;
    // Under the pool's mutex.
    bool working = false;
    unsigned idleTicks = 0;

private:
    void run() override {
        pthread_setname_np(pthread_self(), "processor");
        current = this;
        pool->serve(*this);
        current = nullptr;
    }

    // A short wait for a lock inside an event is not worth another thread.
    void onBlocked(bool sleeping) override {
        if (doing == Doing::Job || (doing == Doing::Events && sleeping))
            pool->onBlocked(*this);
    }
};

ProcessorPool::ProcessorPool() = default;
ProcessorPool::~ProcessorPool() = default;

void ProcessorPool::setLimits(int maxWorking, int maxThreads) {
    Lock lock(_mutex);
    _maxWorking = maxWorking;
    _maxThreads = maxThreads;
    dispatchAndUnlock(lock);
}

void ProcessorPool::start() {
    Lock lock(_mutex);
    _state = State::Running;
    dispatchAndUnlock(lock);
}

void ProcessorPool::stop() {
    Thread::reportBlocked(true);
    Lock lock(_mutex);
    if (_state == State::Waiting)
        _state = State::Running;
    while (_state == State::Running && (_queue.size() > 0 || _working > 0)) {
        dispatchAndUnlock(lock);
        lock.lock();
        // The time limit is for a thread that could not be started.
        _quiet.wait_for(lock, std::chrono::seconds(1), [&] { return _queue.size() == 0 && _working == 0; });
    }
    _state = State::Stopped;
    while (!_idle.empty())
        dismissLongestIdle();
    _quiet.wait(lock, [&] { return _threads == (ownProcessor() ? 1 : 0); });
}

void ProcessorPool::abandon() {
    Lock lock(_mutex);
    _state = State::Stopped;
    seeToEventsAndUnlock(lock);
}

bool ProcessorPool::addExecute(Handle<ExecuteBase> job) {
    Lock lock(_mutex);
    if (_state == State::Stopped)
        return false;
    _queue.add(std::move(job));
    dispatchAndUnlock(lock);
    return true;
}

void ProcessorPool::addEvent(EventArray& target, Handle<EventBase> event, bool urgent) {
    Lock lock(_mutex);
    _queue.add(target, std::move(event), urgent);
    seeToEventsAndUnlock(lock);
}

bool ProcessorPool::tryRunHere(EventArray& target, EventBase& event) {
    if (const Processor* own = ownProcessor(); own && own->doing != Processor::Doing::Nothing)
        return false;
    Lock lock(_mutex);
    if (_state != State::Running || !_queue.takeIdle(target))
        return false;
    lock.unlock();
    // The caller may survive an exception, and the target must not stay taken.
    const struct Turn {
        ~Turn() {
            Lock lock(pool._mutex);
            pool._queue.giveBack(target);
            pool.seeToEventsAndUnlock(lock);
        }
        ProcessorPool& pool;
        EventArray& target;
    } turn{*this, target};
    target.onProcEvent(event);
    target.onBatchEnd();
    return true;
}

void ProcessorPool::schd() {
    const auto hasSpareThread = [&] { return !_idle.empty() && _working + int(_idle.size()) > _maxWorking; };
    Lock lock(_mutex);
    while (hasSpareThread() && getCurTicks() - _idle.front()->idleTicks >= IdleLifeMs)
        dismissLongestIdle();
    dispatchAndUnlock(lock);
}

void ProcessorPool::publish(Statistics& statistics) {
    Lock lock(_mutex);
    // Threads that would take work at once count as working, those beyond the limit as free.
    const int ready = std::clamp(_maxWorking - _working, 0, int(_idle.size()));
    const std::pair<const char*, long long> figures[] = {
        {"EventManager.WorkProcessors", _working + ready},
        {"EventManager.AllThreads", _threads},
        {"EventManager.FreeThreads", int(_idle.size()) - ready},
        {"EventManager.WaitUrgentArrays", _queue.urgentTargets()},
        {"EventManager.WaitNormalArrays", _queue.normalTargets()},
    };
    lock.unlock();
    for (const auto& [key, value] : figures)
        statistics.set(key, value);
    _threadPeak.publish(statistics, "EventManager.MaxCreateThreads");
}

void ProcessorPool::serve(Processor& processor) {
    Work work;
    Lock lock(_mutex);
    do {
        --_called;
        while (takeWork(processor, work)) {
            dispatchAndUnlock(lock);
            processor.doing = work.job ? Processor::Doing::Job : Processor::Doing::Events;
            work.run();
            processor.doing = Processor::Doing::Nothing;
            finishTurn(work, lock);
        }
    } while (park(processor, lock));
    --_threads;
    _quiet.notify_all();
}

bool ProcessorPool::takeWork(Processor& processor, Work& work) {
    const int others = _working - (processor.working ? 1 : 0);
    const bool taken = others < _maxWorking && _queue.take(work);
    setWorking(processor, taken);
    return taken;
}

/// Takes the lock. The last handle of a target must go without it.
void ProcessorPool::finishTurn(Work& work, Lock& lock) {
    lock.lock();
    if (!work.target)
        return;
    _queue.giveBack(*work.target);
    lock.unlock();
    work.target.reset();
    lock.lock();
}

/// False when the thread is to end.
bool ProcessorPool::park(Processor& processor, Lock& lock) {
    if (_state == State::Stopped)
        return false;
    processor.idleTicks = getCurTicks();
    _idle.emplace_back(&processor);
    lock.unlock();
    processor.wake.wait();
    lock.lock();
    return processor.working;
}

void ProcessorPool::setWorking(Processor& processor, bool working) {
    if (std::exchange(processor.working, working) == working)
        return;
    _working += working ? 1 : -1;
    if (_working == 0)
        _quiet.notify_all();
}

void ProcessorPool::onBlocked(Processor& processor) {
    processor.doing = Processor::Doing::Nothing;
    Lock lock(_mutex);
    setWorking(processor, false);
    dispatchAndUnlock(lock);
}

/// Calls one more thread when there is work that no other is about to take.
void ProcessorPool::dispatchAndUnlock(Lock& lock) {
    const auto isShortOfThreads = [&] {
        const Processor* own = ownProcessor();
        return _queue.size() > _called + (own && own->doing == Processor::Doing::Events ? 1 : 0);
    };
    if (_state != State::Running || _working >= _maxWorking || !isShortOfThreads())
        return lock.unlock();
    if (_idle.empty())
        return startThreadAndUnlock(lock);

    // The one that worked last: its caches are warm, and the others get the chance to end.
    const Handle<Processor> processor = std::move(_idle.back());
    _idle.pop_back();
    setWorking(*processor, true);
    ++_called;
    lock.unlock();
    processor->wake.set();
}

void ProcessorPool::startThreadAndUnlock(Lock& lock) {
    if (_threads >= _maxThreads || (_startFailedTicks && getCurTicks() - *_startFailedTicks < StartRetryMs))
        return lock.unlock();
    _startFailedTicks.reset();
    const auto processor = makeHandle<Processor>(*this);
    setWorking(*processor, true);
    ++_called;
    _threadPeak.offer(++_threads);
    lock.unlock();
    if (processor->start())
        return;

    log(LogError, "Common", "EventManagerI::createProcessors failed");
    lock.lock();
    _startFailedTicks = getCurTicks();
    setWorking(*processor, false);
    --_called;
    --_threads;
    lock.unlock();
}

/// Once the threads have stopped, this one stands in; the only jobs that it can meet are abandoned ones.
void ProcessorPool::seeToEventsAndUnlock(Lock& lock) {
    if (_state != State::Stopped)
        return dispatchAndUnlock(lock);
    Work work;
    while (_state == State::Stopped && _queue.take(work)) {
        lock.unlock();
        if (work.job)
            work.job.reset();
        else
            work.run();
        finishTurn(work, lock);
    }
    dispatchAndUnlock(lock);
}

void ProcessorPool::dismissLongestIdle() {
    _idle.front()->wake.set();
    _idle.pop_front();
}

ProcessorPool::Processor* ProcessorPool::ownProcessor() const {
    Processor* processor = Processor::current;
    return processor && processor->pool == this ? processor : nullptr;
}

} // namespace Common
