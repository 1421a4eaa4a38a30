#include "rtc/src/client/qod/SoundCopies.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms CopyAfterLossMs = 10'000;
/// From here on each packet gets one more copy.
constexpr double HeavyLossPercent = 10;

/// So far above the least of the last minutes, a round trip tells of a queue.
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

bool SoundCopies::isMostlySound(uint32_t sent) const {
    return sent < std::max(MostWithCopies, 2 * 8 * _soundBytes.perSecond(monotonicTime()));
}

void SoundCopies::adaptMost(const Link& link) {
    if (isQueueing(link.roundTrip) && isMostlySound(link.sent)) {
        if (!_sinceChange.restartAfter(DrainMs + link.roundTrip))
            return;
        const bool hadNone = _most == 0;
        _most = std::max<size_t>(_last, 1) - 1;
        // It stayed as long without any copies, so they hadn't made it: the network is another one.
        if (hadNone && link.roundTrip + UnchangedMs >= _roundTripBefore) {
            _least = {link.roundTrip, link.roundTrip};
            _most = SoundCopiesAfterMs.size();
        }
        _roundTripBefore = link.roundTrip;
    } else if (_most < SoundCopiesAfterMs.size() && _sinceChange.restartAfter(TryMoreMs)) {
        ++_most;
    }
}

bool SoundCopies::isQueueing(Ms roundTrip) {
    if (roundTrip == 0)
        return false;
    if (_sincePeriod.restartAfter(PeriodMs))
        _least = {roundTrip, _least[0] == 0 ? roundTrip : _least[0]};
    _least[0] = std::min(_least[0], roundTrip);
    if (roundTrip <= std::min(_least[0], _least[1]) + QueueMs)
        _sinceQueueing.reset();
    else if (!_sinceQueueing)
        _sinceQueueing.emplace();
    return _sinceQueueing && _sinceQueueing->elapsed() >= StandingForMs;
}

} // namespace rtc::qod
