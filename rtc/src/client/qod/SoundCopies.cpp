#include "rtc/src/client/qod/SoundCopies.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms CopyAfterLossMs = 10'000;
/// From here on each packet gets one more copy.
constexpr double HeavyLossPercent = 10;

/// A report that takes so much longer than the quickest of the last minutes tells of a queue.
constexpr Ms QueueMs = 100;
constexpr Ms PeriodMs = 120'000;
/// Longer than a report is late that a link has held up for a moment.
constexpr Ms StandingForMs = 300;
/// The sound of one talker with all its copies needs less than this. When more is sent, and most of it is no sound,
/// it's the pictures that fill the queue, and their rate is limited elsewhere.
constexpr double MostWithCopies = 100'000;
/// After there are fewer copies a queue takes so long to drain, and a round trip until that shows. Then so long passes
/// until one more is tried.
constexpr Ms DrainMs = 2000;
constexpr Ms TryMoreMs = 30'000;
/// A queue that drains becomes shorter by more than this meanwhile.
constexpr Ms UnchangedMs = 50;
/// More than this times the sound is sent only when there are pictures too.
constexpr double SoundAlone = 1.5;

/// Limits don't fall below 64 kbit/s, so a link with so low a limit may carry less. If its round trip is long too, its
/// queue may have been full ever since the first one was measured.
constexpr uint32_t LowLimit = 80'000;
constexpr Ms LongRoundTripMs = 300;

} // namespace

bool SoundCopies::isLossy() const {
    return _sinceLoss.elapsed() < CopyAfterLossMs;
}

size_t SoundCopies::count(size_t packetLength, const Link& link) {
    adaptMost(link);
    const bool mayBeFull = link.limit < LowLimit && link.roundTrip > LongRoundTripMs;
    // The first, and the one for heavy loss, take the rate that is kept free for protection and repeats.
    const bool hasRoom = 2 * uint64_t{link.sent} < link.limit;
    _last = !isLossy() || mayBeFull ? 0 : std::min<size_t>(_most, 1 + hasRoom + (link.lossPercent >= HeavyLossPercent));
    _soundBytes.add(int64_t((1 + _last) * packetLength), monotonicTime());
    return _last;
}

double SoundCopies::soundRate() const {
    return 8 * _soundBytes.perSecond(monotonicTime());
}

void SoundCopies::adaptMost(const Link& link) {
    const bool isMostlySound = link.sent < std::max(MostWithCopies, 2 * soundRate());
    if (link.roundTrip > 0 && isQueueing(link.transit) && isMostlySound) {
        if (!_sinceChange.restartAfter(DrainMs + link.roundTrip))
            return;
        const bool hadNone = _most == 0;
        _most = std::max<size_t>(_last, 1) - 1;
        // It stayed as long without any copies or pictures, so they hadn't made it: the network is another one.
        if (hadNone && link.sent < SoundAlone * soundRate() && link.transit + UnchangedMs >= _transitBefore) {
            _leastTransit = {link.transit, link.transit};
            _most = SoundCopiesAfterMs.size();
        }
        _transitBefore = link.transit;
    } else if (_most < SoundCopiesAfterMs.size() && _sinceChange.restartAfter(TryMoreMs)) {
        ++_most;
    }
}

bool SoundCopies::isQueueing(Ms transit) {
    if (_sincePeriod.restartAfter(PeriodMs))
        _leastTransit = {transit, _leastTransit[0]};
    _leastTransit[0] = std::min(_leastTransit[0], transit);
    if (transit <= std::min(_leastTransit[0], _leastTransit[1]) + QueueMs)
        _sinceQueueing.reset();
    else if (!_sinceQueueing)
        _sinceQueueing.emplace();
    return _sinceQueueing && _sinceQueueing->elapsed() >= StandingForMs;
}

} // namespace rtc::qod
