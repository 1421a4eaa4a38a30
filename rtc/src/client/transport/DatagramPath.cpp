#include "rtc/src/client/transport/DatagramPath.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Threads.h"

#include <utility>

namespace vyx {
namespace {

constexpr int64_t IdleWaitMs = 10'000;

} // namespace

int DatagramPath::pass(std::string_view to, rtc::ByteSpan datagram) {
    std::unique_lock lock(_mutex);
    const int64_t now = rtc::monotonicMs();
    _incoming.Add(datagram.size(), now);
    if (!_queue.hasLimits()) {
        lock.unlock();
        return _deliver(to, datagram);
    }
    _queue.enqueue({std::string(to), {datagram.begin(), datagram.end()}}, now);
    _hasChanged = true;
    _changed.notify_one();
    return VyxOk;
}

uint32_t DatagramPath::incomingBitrate() {
    const std::lock_guard lock(_mutex);
    return _incoming.Rate(rtc::monotonicMs());
}

void DatagramPath::setLimits(const VyxNetworkLimits& limits) {
    const std::lock_guard lock(_mutex);
    if (!_thread.joinable())
        _thread = rtc::unlessOutOfThreads(
            [this] { return std::jthread([this](const std::stop_token& stop) { drain(stop); }); });
    if (!_thread.joinable())
        return log(LogWarning, "no thread for the network limits");
    _queue.setLimits(limits);
    _hasChanged = true;
    _changed.notify_one();
}

void DatagramPath::reset() {
    // The thread is joined after the lock has been released.
    std::jthread thread;
    const std::lock_guard lock(_mutex);
    thread.swap(_thread);
    _queue = LimitedQueue();
    _incoming = {};
}

void DatagramPath::drain(const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), "netlimit");
    std::unique_lock lock(_mutex);
    while (!stop.stop_requested()) {
        const int64_t now = rtc::monotonicMs();
        if (const std::optional<LimitedQueue::Datagram> due = _queue.takeDue(now)) {
            lock.unlock();
            _deliver(due->to, due->data);
            lock.lock();
            continue;
        }
        const std::chrono::milliseconds wait(std::max<int64_t>(1, _queue.nextDue().value_or(now + IdleWaitMs) - now));
        _changed.wait_for(lock, stop, wait, [this] { return std::exchange(_hasChanged, false); });
    }
}

} // namespace vyx
