#include "rtc/src/Channel/LossEstimator.h"

#include <algorithm>
#include <numeric>

namespace Common::channel {
namespace {

/// What the headers of all layers add to a body.
constexpr int PacketOverhead = 62;
constexpr int MinWindowPackets = 30;
constexpr Ticks MinWindowTime = 1000;

} // namespace

void LossEstimator::add(Ticks sentAt, int bodySize, bool lost) {
    if (!_window)
        _window = Window{sentAt};
    ++_window->packets;
    _window->bytes += bodySize + PacketOverhead;
    _window->lostBytes += lost ? bodySize + PacketOverhead : 0;
    if (_window->packets >= MinWindowPackets && sentAt - _window->start >= MinWindowTime) {
        addValue(static_cast<int>(_window->lostBytes * 1000 / _window->bytes));
        _window = Window{sentAt};
    }
}

int LossEstimator::average(int count) const {
    return std::accumulate(_history.begin(), _history.begin() + count, count - 1) / count;
}

void LossEstimator::addValue(int value) {
    std::copy_backward(_history.begin(), _history.end() - 1, _history.end());
    _history.front() = value;
    const int shortAverage = average(4);
    const int longAverage = average(6);

    Figures& f = _figures;
    if (f.shortAverage >= f.longAverage ? longAverage >= shortAverage : shortAverage >= longAverage) {
        f.previousLevel = f.level;
        f.level = (shortAverage + longAverage) / 2;
        ++f.levelCount;
        f.largestExcess = f.accumulatedExcess = 0;
    }
    f.largestExcess = std::max(f.largestExcess, value - f.level);
    f.accumulatedExcess = std::clamp(f.accumulatedExcess + value - f.longAverage, -100, 300);
    f.newest = value;
    f.shortAverage = shortAverage;
    f.longAverage = longAverage;
}

} // namespace Common::channel
