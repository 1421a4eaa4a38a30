#include "rtc/external/src/Client/media/JobQueue.h"

#include "Common/Log.h"
#include "rtc/external/src/Client/media/SessionLog.h"

#include <utility>

namespace Client {
namespace {

constexpr std::size_t MaxWaiting = 4096;

} // namespace

void JobQueue::add(std::function<void()> job) {
    std::unique_lock lock(_mutex);
    if (_waiting.size() == MaxWaiting)
        return;
    _waiting.push_back(std::move(job));
    const bool wasStarted = std::exchange(_isStarted, true);
    lock.unlock();
    if (!wasStarted)
        start();
}

void JobQueue::start() {
    _application->post([self = Common::Handle(this)] { self->runWaiting(); });
}

// What arrives meanwhile queues up anew, so that a busy stream doesn't keep the processor from the calls.
void JobQueue::runWaiting() {
    std::unique_lock lock(_mutex);
    const auto jobs = std::exchange(_waiting, {});
    lock.unlock();
    for (const auto& job : jobs)
        Common::guarded("call-back", job);
    lock.lock();
    const bool hasMore = _isStarted = !_waiting.empty();
    lock.unlock();
    if (hasMore)
        start();
}

} // namespace Client
