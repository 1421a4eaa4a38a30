#include "rtc/src/client/room/RequestSlot.h"

#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace vyx {
namespace {

/// The deadline is on the stack's clock, which goes on while the device sleeps and a wait doesn't.
constexpr std::chrono::milliseconds LookAtClockEvery(100);

} // namespace

std::optional<RequestSlot::Request> RequestSlot::take(VyxEvent type) {
    std::unique_lock lock(_mutex);
    while (_waiting && !isOverdue())
        _freed.wait_for(lock, LookAtClockEvery);
    if (_waiting || _closed)
        return std::nullopt;
    return begin(type);
}

std::optional<RequestSlot::Request> RequestSlot::takeOver(VyxEvent type) {
    const std::lock_guard lock(_mutex);
    if (_closed || (_waiting && _waiting->type == type))
        return std::nullopt;
    return begin(type);
}

bool RequestSlot::end(const Request& request, bool andClose) {
    const std::lock_guard lock(_mutex);
    if (_waiting != request)
        return false;
    _waiting.reset();
    _closed = andClose;
    _freed.notify_all();
    return true;
}

std::optional<RequestSlot::Request> RequestSlot::close() {
    const std::lock_guard lock(_mutex);
    _closed = true;
    _freed.notify_all();
    return std::exchange(_waiting, std::nullopt);
}

std::optional<RequestSlot::Request> RequestSlot::waiting() const {
    const std::lock_guard lock(_mutex);
    return _waiting;
}

std::optional<RequestSlot::Request> RequestSlot::overdue() const {
    const std::lock_guard lock(_mutex);
    return isOverdue() ? _waiting : std::nullopt;
}

bool RequestSlot::isClosed() const {
    const std::lock_guard lock(_mutex);
    return _closed;
}

RequestSlot::Request RequestSlot::begin(VyxEvent type) {
    _deadlineMs = rtc::monotonicMs() + TimeoutMs;
    return _waiting.emplace(Request{type, ++_lastSerial});
}

bool RequestSlot::isOverdue() const {
    return rtc::monotonicMs() >= _deadlineMs;
}

} // namespace vyx
