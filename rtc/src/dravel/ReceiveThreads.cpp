#include "rtc/src/dravel/ReceiveThreads.h"

#include "rtc/src/toolbox/Guard.h"

namespace dravel {
namespace {

constexpr size_t MaxBacklog = 64 << 20;

} // namespace

ReceiveThreads::ReceiveThreads(int count) {
    while (count-- > 0)
        _threads.emplace_back([this](const std::stop_token& stop) { run(stop); });
}

void ReceiveThreads::deliver(const Callback& callback, std::string from, std::string data) {
    const std::lock_guard lock(_mutex);
    if (!callback || _backlog > MaxBacklog)
        return;
    _backlog += _queue.emplace_back(Delivery{&callback, std::move(from), std::move(data)}).size();
    _changed.notify_one();
}

void ReceiveThreads::run(const std::stop_token& stop) {
    std::unique_lock lock(_mutex);
    while (_changed.wait(lock, stop, [this] { return !_queue.empty(); }) && !stop.stop_requested()) {
        const Delivery delivery = std::move(_queue.front());
        _queue.pop_front();
        _backlog -= delivery.size();
        lock.unlock();
        rtc::guarded("dravel callback", [&] { (*delivery.callback)(delivery.from, rtc::asBytes(delivery.data)); });
        lock.lock();
    }
}

} // namespace dravel
