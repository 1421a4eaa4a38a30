#include "Common/Thread.h"

#include "Common/Handle.h"

#include <system_error>
#include <thread>

namespace Common {
namespace {

// The thread to tell when it blocks; null in other threads, and while it is being told.
thread_local Thread* listening = nullptr;
thread_local int frameworkWorkDepth = 0;

void askForPriority(int priority) {
    constexpr int Literal = 256; // from here on, the system's own numbers follow
    sched_param wish{};
    wish.sched_priority = priority >= Literal ? priority - Literal : priority == 1 ? 98 : 99;
    // The ordinary scheduling policy refuses it, and the thread runs all the same.
    sched_setparam(0, &wish);
}

} // namespace

bool createThread(int priority, std::function<void()> body) {
    try {
        std::thread([priority, body = std::move(body)] {
            if (priority > 0)
                askForPriority(priority);
            const FrameworkWork work;
            body();
        }).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

void yield() {
    Thread::reportBlocked(false);
    std::this_thread::yield();
}

FrameworkWork::FrameworkWork() noexcept {
    ++frameworkWorkDepth;
}

FrameworkWork::~FrameworkWork() {
    --frameworkWorkDepth;
}

bool FrameworkWork::isUnderWay() noexcept {
    return frameworkWorkDepth > 0;
}

bool Thread::start(int priority) {
    _running = true;
    const bool started = createThread(priority, [self = Handle<Thread>(this)] {
        listening = self.get();
        self->run();
        listening = nullptr;
        self->_running = false;
    });
    if (!started)
        _running = false;
    return started;
}

void Thread::reportBlocked(bool sleeping) {
    if (Thread* thread = std::exchange(listening, nullptr)) {
        thread->onBlocked(sleeping);
        listening = thread;
    }
}

} // namespace Common
