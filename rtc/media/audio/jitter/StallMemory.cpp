#include "rtc/media/audio/jitter/StallMemory.h"

#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <utility>

namespace qivmme::audio {
namespace {

/// One that doesn't come again for so long is over, with all before it.
constexpr int64_t ComesAgainWithin = 30'000 * SamplesPerMs;
constexpr int64_t RememberedFor = 2 * ComesAgainWithin;
/// Less can happen to any packet.
constexpr int64_t Late = 20 * SamplesPerMs;
/// A longer one is an outage, and waiting would save little of it.
constexpr int64_t LongestStall = 200 * SamplesPerMs;
constexpr int64_t LongestWait = 110 * SamplesPerMs;
/// Where packets were late or lost shortly before, there is jitter or a queue.
constexpr int64_t QuietBefore = 300 * SamplesPerMs;
constexpr int64_t AtOnce = 10 * SamplesPerMs;

} // namespace

void StallMemory::add(int64_t lateness, int64_t now, bool inOrder) {
    if (!_stalls.empty() && now - _stalls.back().end > ComesAgainWithin) {
        _stalls.clear();
        measure();
    } else if (!_stalls.empty() && now - _stalls.front().end > RememberedFor) {
        _stalls.pop_front();
        measure();
    }
    const std::optional<Stall> suspected = std::exchange(_suspected, std::nullopt);
    if (inOrder && lateness <= Late)
        return;
    const int64_t lastTrouble = std::exchange(_lastTrouble, now).value_or(now - QuietBefore);
    if (inOrder && now - lastTrouble >= QuietBefore) {
        _suspected = {now, lateness};
    } else if (inOrder && suspected && now - suspected->end <= AtOnce && suspected->length <= LongestStall) {
        _stalls.push_back(*suspected);
        measure();
    }
}

void StallMemory::measure() {
    _longest = 0;
    int64_t second = 0;
    for (const Stall& stall : _stalls) {
        second = std::max(second, std::min(_longest, stall.length));
        _longest = std::max(_longest, stall.length);
    }
    _worthWaitingFor = std::min(second, LongestWait);
}

} // namespace qivmme::audio
