#include "rtc/src/Channel/DelayEstimator.h"

#include <algorithm>

namespace Common::channel {
namespace {

constexpr Ticks SlotTime = 500;
constexpr int BucketWidth = 10;
/// A delay that has not been undercut for this long is the path's own, not a queue's.
constexpr Ticks BucketLife = 8000;
constexpr int DrainLimit = 64;

int64_t decayed(int64_t value, int fall) {
    return std::max<int64_t>(0, value * 15 / 16 - fall);
}

} // namespace

void DelayEstimator::add(Ticks sentAt, int pace, uint16_t arrivedAt, Ticks now) {
    if (!_base) {
        _base = Base{sentAt, arrivedAt};
        _baseRefreshTime = now;
        _buckets.fill(now);
        _slotStart = sentAt;
        return;
    }
    const int delay = measure(sentAt, arrivedAt, now);
    if (sentAt - _slotStart >= SlotTime) {
        const int carried = static_cast<int>(decayed(slot().delay, 30));
        ++_slotNumber;
        _slotStart = sentAt;
        _drained = decayed(_drained, 5);
        currentSlot() = {carried, pace, sentAt};
    }
    if (delay > slot().delay)
        currentSlot() = {delay, pace, sentAt};
}

int DelayEstimator::measure(Ticks sentAt, uint16_t arrivedAt, Ticks now) {
    const int64_t sentLater = static_cast<int32_t>(sentAt - _base->sentAt);
    const int arrivedLater = dlta_ushort(arrivedAt, _base->arrivedAt);
    if (arrivedLater <= sentLater) {
        _base = Base{sentAt, arrivedAt};
        _baseRefreshTime = _buckets[0] = now;
        if (_slotNumber >= _history.size())
            _drained += sentLater - arrivedLater;
        return 0;
    }

    // The base moves along at 99 ms for every 100, so that an old minimum is forgotten and clocks may drift.
    const int hundreds = std::max(0, arrivedLater / 100);
    _base->arrivedAt += 100 * hundreds;
    _base->sentAt += 99 * hundreds;

    const int delay = static_cast<int>(std::min<int64_t>(arrivedLater - sentLater, UINT16_MAX));
    _buckets[std::min<size_t>(delay / BucketWidth, _buckets.size() - 1)] = now;
    return delay - liftBase(now);
}

// Makes the lowest delay seen lately the new zero, and returns it.
int DelayEstimator::liftBase(Ticks now) {
    const auto lowest = std::find_if(_buckets.begin(), _buckets.end(), [now](Ticks t) { return now - t < BucketLife; });
    const int lift = static_cast<int>(lowest - _buckets.begin()) * BucketWidth;
    if (lift > 0) {
        std::copy(lowest, _buckets.end(), _buckets.begin());
        _base->sentAt -= lift;
        for (Slot& slot : _history)
            slot.delay = std::max(0, slot.delay - lift);
    }
    return lift;
}

bool DelayEstimator::checkDraining() {
    _drained = std::min<int64_t>(_drained, DrainLimit);
    return _drained == DrainLimit;
}

} // namespace Common::channel
