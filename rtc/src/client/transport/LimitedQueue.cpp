#include "rtc/src/client/transport/LimitedQueue.h"

#include <algorithm>

namespace vyx {
namespace {

constexpr int MinQueueLimit = 10;
constexpr int64_t WindowMs = 1000;
/// What the lower layers add to each datagram.
constexpr int64_t OverheadBytes = 40;

} // namespace

void LimitedQueue::setLimits(const VyxNetworkLimits& limits) {
    if (limits.delayMs >= 0)
        _limits.delayMs = limits.delayMs;
    if (limits.jitterMs >= 0)
        _limits.jitterMs = std::min(limits.jitterMs, _limits.delayMs);
    if (limits.lossPercent >= 0)
        _limits.lossPercent = std::min(limits.lossPercent, 100);
    if (limits.reorderPercent >= 0)
        _limits.reorderPercent = std::min(limits.reorderPercent, 100);
    if (limits.rate >= 0)
        _limits.rate = limits.rate;
    _limits.queueLimit = std::max(limits.queueLimit, MinQueueLimit);
}

bool LimitedQueue::hasLimits() const {
    return _limits.delayMs || _limits.jitterMs || _limits.lossPercent || _limits.reorderPercent || _limits.rate / 8;
}

void LimitedQueue::enqueue(Datagram datagram, int64_t now) {
    const int64_t planned = now + _limits.delayMs;
    Queued queued{std::move(datagram), planned + jitterOffset()};
    if (_queue.size() >= size_t(_limits.queueLimit))
        _queue.pop_front();
    const bool reorder = _limits.reorderPercent > 0 && randomBelow(100) <= _limits.reorderPercent && !_queue.empty();
    const int64_t due = reorder ? insertReordered(std::move(queued), now) : insertInOrder(std::move(queued));
    _jitterAverage = _limits.jitterMs == 0 ? 0 : (15 * _jitterAverage + float(due - planned)) / 16;
}

int LimitedQueue::jitterOffset() {
    if (_limits.jitterMs == 0)
        return 0;
    const int offset = randomBelow(_limits.jitterMs);
    return _jitterAverage > 0 ? -offset : offset;
}

int64_t LimitedQueue::insertInOrder(Queued queued) {
    if (!_queue.empty())
        queued.due = std::max(queued.due, _queue.back().due);
    return _queue.emplace_back(std::move(queued)).due;
}

int64_t LimitedQueue::insertReordered(Queued queued, int64_t now) {
    // It may overtake those that are due no earlier than it could be itself.
    const int64_t earliest = now + _limits.delayMs - _limits.jitterMs;
    const auto older = std::find_if(_queue.rbegin(), _queue.rend(), [&](const Queued& q) { return q.due < earliest; });
    const auto place = _queue.end() - randomBelow(std::max(1, int(older - _queue.rbegin())));
    if (const int64_t before = std::prev(place)->due; queued.due > before) {
        _queue.back().due += queued.due - before;
        queued.due = before;
    }
    return _queue.insert(place, std::move(queued))->due;
}

std::optional<LimitedQueue::Datagram> LimitedQueue::takeDue(int64_t now) {
    for (; !_window.empty() && now >= _window.front().time + WindowMs; _window.pop_front())
        _windowBytes -= _window.front().bytes;

    while (!_queue.empty() && _queue.front().due <= now && !isRateUsedUp()) {
        Datagram datagram = std::move(_queue.front().datagram);
        _queue.pop_front();
        if (randomBelow(100) < _limits.lossPercent)
            continue;
        _window.push_back({now, int64_t(datagram.data.size()) + OverheadBytes});
        _windowBytes += _window.back().bytes;
        return datagram;
    }
    return std::nullopt;
}

std::optional<int64_t> LimitedQueue::nextDue() const {
    if (_queue.empty())
        return std::nullopt;
    return isRateUsedUp() ? std::max(_queue.front().due, _window.front().time + WindowMs) : _queue.front().due;
}

} // namespace vyx
