#include "rtc/src/zos/PlainLoop.h"

#include <algorithm>
#include <utility>

namespace rtc {

using std::chrono::nanoseconds;

void PlainLoop::post(Work work) {
    const std::lock_guard lock(_mutex);
    _ready.push_back(std::move(work));
    _changed.notify_one();
}

void PlainLoop::postAt(nanoseconds time, Work work) {
    const std::lock_guard lock(_mutex);
    _timers.emplace(time, std::move(work));
    _changed.notify_one();
}

bool PlainLoop::isCurrent() const {
    return _thread == std::this_thread::get_id();
}

void PlainLoop::run() {
    _thread = std::this_thread::get_id();
    while (awaitWork())
        runOne();
}

void PlainLoop::quit() {
    const std::lock_guard lock(_mutex);
    _quit = true;
    _changed.notify_one();
}

bool PlainLoop::runOne() {
    const Work work = takeDue();
    if (!work)
        return false;
    work();
    return true;
}

void PlainLoop::runDue() {
    while (runOne()) {
    }
}

void PlainLoop::runFor(DrivenClock& clock, nanoseconds span) {
    const nanoseconds end = monotonicTime() + span;
    runDue();
    for (nanoseconds now = monotonicTime(); now < end; now = monotonicTime()) {
        clock.advance(std::clamp(nextTimer().value_or(end), now, end) - now);
        runDue();
    }
}

std::optional<nanoseconds> PlainLoop::nextTimer() const {
    const std::lock_guard lock(_mutex);
    return _timers.empty() ? std::nullopt : std::optional(_timers.begin()->first);
}

MainQueue::Work PlainLoop::takeDue() {
    const std::lock_guard lock(_mutex);
    // Due timers join the line, so neither they nor posted work can starve the other.
    while (!_timers.empty() && _timers.begin()->first <= monotonicTime())
        _ready.push_back(std::move(_timers.extract(_timers.begin()).mapped()));
    if (_ready.empty())
        return {};
    Work work = std::move(_ready.front());
    _ready.pop_front();
    return work;
}

bool PlainLoop::awaitWork() {
    std::unique_lock lock(_mutex);
    while (!_quit && _ready.empty()) {
        if (_timers.empty())
            _changed.wait(lock);
        else if (const nanoseconds left = _timers.begin()->first - monotonicTime(); left.count() > 0)
            _changed.wait_for(lock, left);
        else
            break;
    }
    return !std::exchange(_quit, false);
}

void PlainLoop::wake() {
    const std::lock_guard lock(_mutex);
    _changed.notify_one();
}

} // namespace rtc
