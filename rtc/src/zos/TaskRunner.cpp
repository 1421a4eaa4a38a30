#include "rtc/src/zos/TaskRunner.h"

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/zos/Log.h"

#include <utility>

namespace rtc {
namespace {

/// A task this far behind is stuck, and must not take all memory with it.
constexpr size_t MaxWaiting = 100'000;

/// The task whose work this thread is running.
thread_local TaskRunner* currentTask = nullptr;

/// Where a waiting caller and the task that does its work meet.
class Rendezvous {
public:
    void run(const TaskRunner::Work& work) {
        if (!move(State::Waiting, State::Running))
            return;
        move(State::Running, guarded("perform", work) ? State::Done : State::Abandoned);
    }

    /// Has no effect on work that has begun, since that may be using the caller's stack.
    void abandon() { move(State::Waiting, State::Abandoned); }

    bool await() {
        std::unique_lock lock(_mutex);
        _moved.wait(lock, [this] { return _state == State::Done || _state == State::Abandoned; });
        return _state == State::Done;
    }

private:
    enum class State { Waiting, Running, Done, Abandoned };

    bool move(State from, State to) {
        const std::lock_guard lock(_mutex);
        if (_state != from)
            return false;
        _state = to;
        _moved.notify_one();
        return true;
    }

    std::mutex _mutex;
    std::condition_variable _moved;
    State _state = State::Waiting;
};

} // namespace

TaskRunner::TaskRunner(ZOS_TASK definition, const std::shared_ptr<MainQueue>& mainQueue)
    : _definition(std::move(definition)),
      _thread(_definition.ownThread ? std::make_unique<LoopThread>(_definition.name) : nullptr),
      _loop(_thread ? _thread->queue() : mainQueue) {}

void TaskRunner::open() {
    std::unique_lock lock(_mutex);
    _open = true;
    const size_t turns = _waiting.size();
    lock.unlock();
    for (size_t turn = 0; turn < turns; ++turn)
        requestTurn();
}

bool TaskRunner::close() {
    if (!_closed.request_stop())
        return false;
    const bool onOwnThread = _loop->isCurrent();
    std::unique_lock lock(_mutex);
    const auto dropped = std::exchange(_waiting, {});
    _idle.wait(lock, [&] { return onOwnThread || _running == 0; });
    lock.unlock();
    _thread.reset();
    return true;
}

bool TaskRunner::post(Work work, Limit limit) {
    std::unique_lock lock(_mutex);
    if (_closed.stop_requested())
        return false;
    if (limit == Limit::Obey && _waiting.size() >= std::max(_definition.queueSize, MaxWaiting)) {
        lock.unlock();
        Zos_LogError("module task<%s> queue is full.", _definition.name.c_str());
        return false;
    }
    _waiting.push_back(std::move(work));
    const bool open = _open;
    lock.unlock();
    if (open)
        requestTurn();
    return true;
}

void TaskRunner::postAt(std::chrono::nanoseconds time, Work work) {
    _loop->postAt(time, [weak = weak_from_this(), work = std::move(work)] {
        if (const auto self = weak.lock())
            self->post(work, Limit::Ignore);
    });
}

bool TaskRunner::call(const Work& work) {
    if (_closed.stop_requested())
        return false;
    if (_loop->isCurrent())
        return guarded("perform", work);
    const auto rendezvous = std::make_shared<Rendezvous>();
    const auto abandon = [&] { rendezvous->abandon(); };
    const std::stop_callback whenTargetCloses(_closed.get_token(), abandon);
    // Or a main thread that stops a task which is waiting for it would wait for ever.
    const std::stop_callback whenCallerCloses(currentTask ? currentTask->_closed.get_token() : std::stop_token(),
                                              abandon);
    return post([rendezvous, &work] { rendezvous->run(work); }) && rendezvous->await();
}

void TaskRunner::requestTurn() {
    _loop->post([weak = weak_from_this()] {
        if (const auto self = weak.lock())
            self->takeTurn();
    });
}

void TaskRunner::takeTurn() {
    std::unique_lock lock(_mutex);
    if (_closed.stop_requested())
        return;
    Work work = std::move(_waiting.front());
    _waiting.pop_front();
    ++_running;
    lock.unlock();

    TaskRunner* const outer = std::exchange(currentTask, this);
    // What the work holds is let go here too, before a close can return.
    guarded(_definition.name, std::exchange(work, nullptr));
    currentTask = outer;

    lock.lock();
    --_running;
    _idle.notify_all();
}

} // namespace rtc
