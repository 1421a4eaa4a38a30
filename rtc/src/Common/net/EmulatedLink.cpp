#include "rtc/src/Common/net/EmulatedLink.h"

#include "Common/Random.h"
#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/clock/Clock.h"

#include <algorithm>

namespace Common {
namespace {

using std::chrono::microseconds;
using std::chrono::milliseconds;

constexpr long long MicrosPerByteAtOneKbps = 7813; // eight bits at 1024 a second
constexpr int MinBufTime = 20;

milliseconds currentTime() {
    return std::chrono::floor<milliseconds>(rtc::monotonicTime());
}

} // namespace

void EmulatedLink::set(int Settings::*setting, int value) {
    const std::lock_guard lock(_mutex);
    _settings.*setting = std::max(value, 0);
    _active = _settings.delay > 0 || _settings.jitter > 0 || _settings.loss > 0 || _settings.bwKbps > 0;
}

bool EmulatedLink::carry(int size, Arrival arrival) {
    Packet packet{size, std::move(arrival)};
    std::unique_lock lock(_mutex);
    const Time now = currentTime();
    advanceQueue(now);
    const bool taken = !_closed && enqueue(packet, now);
    releaseDue(lock, now);
    return taken;
}

void EmulatedLink::schedule() {
    std::unique_lock lock(_mutex);
    const Time now = currentTime();
    advanceQueue(now);
    releaseDue(lock, now);
}

void EmulatedLink::close() {
    std::unique_lock lock(_mutex);
    _closed = true;
    _queuedBytes = 0;
    const auto queued = std::exchange(_bufPackets, {});
    const auto delayed = std::exchange(_waitPackets, {});
    lock.unlock();
}

bool EmulatedLink::enqueue(Packet& packet, Time now) {
    if (!linkBusy(now)) {
        _linkFree = std::max<microseconds>(_linkFree, now);
        transmit(packet, now);
        return true;
    }
    if (1LL * _settings.bwKbps * std::max(_settings.bufTime, MinBufTime) / 8 < _queuedBytes)
        return false;
    _queuedBytes += packet.size;
    _bufPackets.push_back(std::move(packet));
    return true;
}

bool EmulatedLink::linkBusy(Time now) const {
    return _settings.bwKbps > 0 && std::chrono::floor<milliseconds>(_linkFree) > now;
}

void EmulatedLink::advanceQueue(Time now) {
    for (; !_bufPackets.empty() && !linkBusy(now); _bufPackets.pop_front()) {
        _queuedBytes -= _bufPackets.front().size;
        transmit(_bufPackets.front(), now);
    }
}

void EmulatedLink::transmit(Packet& packet, Time now) {
    if (_settings.bwKbps > 0)
        _linkFree += microseconds(packet.size * MicrosPerByteAtOneKbps / _settings.bwKbps);
    if (static_cast<int>(getRand(999)) < _settings.loss) {
        _lostPackets.push_back(std::move(packet.arrival));
        return;
    }
    const milliseconds jitter(_settings.jitter > 0 ? getRand(_settings.jitter - 1) : 0);
    _waitPackets.emplace(now + milliseconds(_settings.delay) + jitter, std::move(packet.arrival));
}

void EmulatedLink::releaseDue(std::unique_lock<std::mutex>& lock, Time now) {
    // Two threads at this would let datagrams overtake each other; the one that is at it takes the other's along.
    if (std::exchange(_releasing, true))
        return;
    for (;; now = currentTime()) {
        Arrival due;
        if (!_waitPackets.empty() && _waitPackets.begin()->first <= now)
            due = std::move(_waitPackets.extract(_waitPackets.begin()).mapped());
        else if (_lostPackets.empty())
            break;
        auto lost = std::exchange(_lostPackets, {});
        lock.unlock();
        if (due)
            guarded("receiver", std::exchange(due, nullptr));
        lost.clear();
        lock.lock();
    }
    _releasing = false;
}

} // namespace Common
