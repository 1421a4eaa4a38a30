#include "peers/room/RateLimit.h"

#include <algorithm>
#include <utility>

namespace peers {
namespace {

constexpr int64_t IntervalMs = 600;
/// The least delay of so many intervals, a minute or two, is taken for that of the empty link. A link that is slower
/// than the lowest limit may be full for half a minute.
constexpr size_t KeptIntervals = 200;
constexpr int LossIntervals = 3;
constexpr size_t ArrivalIntervals = 3;

constexpr int64_t StandingQueueMs = 120;
/// From one report to the next. The packets that a stall has held back come all at once.
constexpr int64_t StandingForMs = 150;
/// Of what arrived when a queue was noticed.
constexpr double MuchLess = 0.7;
/// Than the least that has arrived since then.
constexpr double MuchMore = 2;
/// So many times what arrived then is tried beside somebody else's transfer. With less, the picture needlessly gives up
/// its size on a wide link; with twice as much it stands longer on a narrow one.
constexpr double BesideOthers = 1.25;
/// Less, as of sound or a small picture, doesn't tell what the link carries.
constexpr uint32_t Telling = 250'000;
/// Somebody else's transfer may end at any time.
constexpr int64_t OthersQueueMs = 10'000;
constexpr int HeavyLossPercent = 20;
/// Between these a loss may be the link's own.
constexpr int LeastOwnLossPercent = 8;
constexpr int MostOwnLossPercent = 50;
/// Fewer say nothing about loss.
constexpr int64_t EnoughPackets = 40;
/// Of fewer, a fifth more than usual is often lost by chance.
constexpr int64_t EnoughForFall = 100;

/// Enough for sound and a small picture.
constexpr uint32_t Lowest = 64'000;
constexpr double Fall = 0.85;
constexpr double Climb = 1.08;
/// The pause before a climb doubles while each climb ends in a congestion.
constexpr int64_t ShortestPauseMs = 3000;
constexpr int64_t LongestPauseMs = 24'000;
constexpr int64_t ClimbMs = 10'000;
/// On a link that is nearly full, every second or third packet waits for so long behind a frame.
constexpr int64_t ShortQueueMs = 25;
constexpr size_t ShortQueueIntervals = 4;

} // namespace

void RateLimit::addBytes(int64_t bytes, int64_t reportedMs) {
    _current.bytes += bytes;
    _current.timeMs += reportedMs;
}

void RateLimit::addPackets(int64_t expected, int64_t lost) {
    _current.expected += expected;
    _current.lost += std::min(lost, expected);
}

bool RateLimit::addDelay(int32_t ms) {
    const int64_t before = emptyLinkDelay();
    _newestDelay = ms;
    _current.leastDelay = std::min(_current.leastDelay, ms);
    const int64_t queueMs = ms - emptyLinkDelay();
    _current.queued += queueMs > ShortQueueMs;
    if (queueMs <= StandingQueueMs)
        _sinceQueueing.reset();
    else if (!_sinceQueueing)
        _sinceQueueing.emplace();
    _queueStands = _sinceQueueing && _sinceQueueing->elapsed() >= StandingForMs;
    return before == UnknownDelay || before - ms <= StandingQueueMs;
}

int64_t RateLimit::emptyLinkDelay() const {
    int32_t least = _current.leastDelay;
    for (const Interval& interval : _past)
        least = std::min(least, interval.leastDelay);
    return least;
}

void RateLimit::forgetDelays() {
    _current.leastDelay = UnknownDelay;
    for (Interval& interval : _past)
        interval.leastDelay = UnknownDelay;
    _sinceQueueing.reset();
    _queueStands = false;
}

int RateLimit::lossPercent() const {
    return lossPercent(EnoughPackets);
}

int RateLimit::lossPercent(int64_t leastPackets) const {
    int64_t expected = 0;
    int64_t lost = 0;
    for (int i = 0; i < std::min(_fresh, LossIntervals); ++i) {
        expected += _past[i].expected;
        lost += _past[i].lost;
    }
    return int(100 * lost / std::max(expected, leastPackets));
}

bool RateLimit::isLossHeavy() const {
    // A fall for a loss that may be the link's own is judged before the next.
    const int borne = _trial ? MostOwnLossPercent : _ownLossPercent + HeavyLossPercent;
    return lossPercent(EnoughForFall) > borne;
}

bool RateLimit::isQueueOfOthers() const {
    return _sinceQueueOfOthers && _sinceQueueOfOthers->elapsed() < OthersQueueMs;
}

void RateLimit::learnOwnLoss() {
    if (_fresh < LossIntervals)
        return;
    const int loss = lossPercent();
    const std::optional<Trial> trial = std::exchange(_trial, std::nullopt);
    if (trial && !_queueStands && loss >= LeastOwnLossPercent && loss <= MostOwnLossPercent) {
        _ownLossPercent = loss;
        _rate = trial->rateBefore;
        _carried = _highest;
    } else if (2 * loss < _ownLossPercent) {
        --_ownLossPercent;
    }
}

RateLimit::QueueKind RateLimit::kindOfQueue(uint32_t belowArriving) const {
    if (!_queueStands)
        return QueueKind::None;
    if (_past.front().leastDelay == UnknownDelay || _past.front().bytes == 0)
        return QueueKind::Unheard;
    // The member's own is gone soon after much less is sent. And a link that now carries much more wasn't full before.
    if (_queue &&
        (belowArriving < MuchLess * _queue->belowArriving || arrivingLately() > MuchMore * _queue->leastArriving)) {
        // Another transfer can keep it as long, too.
        const bool staysAsLong = _past.front().leastDelay > _queue->delay - ShortQueueMs;
        return staysAsLong && !isQueueOfOthers() ? QueueKind::LongerWay : QueueKind::Others;
    }
    return isQueueOfOthers() ? QueueKind::StillOthers : QueueKind::Own;
}

void RateLimit::followQueue(QueueKind kind, uint32_t belowArriving) {
    switch (kind) {
    case QueueKind::None:
        return _queue.reset();
    case QueueKind::Unheard:
        return;
    case QueueKind::Own:
    case QueueKind::StillOthers:
        if (!_queue)
            _queue = {_newestDelay, belowArriving, _rate};
        _queue->leastArriving = std::min(_queue->leastArriving, arrivingLately());
        return;
    case QueueKind::Others:
        _sinceQueueOfOthers.emplace();
        // Before, the link may never have been full.
        if (const double arrived = _queue->belowArriving / Fall; arrived >= Telling)
            _queue->rateBefore = std::max(_rate, std::min(_queue->rateBefore, uint32_t(BesideOthers * arrived)));
        return takeBackFall();
    case QueueKind::LongerWay:
        forgetDelays();
        return takeBackFall();
    }
}

void RateLimit::takeBackFall() {
    _rate = _queue->rateBefore;
    _carried = _highest;
    _queue.reset();
}

uint32_t RateLimit::belowArriving() const {
    const int64_t arriving = _past.front().bytes * 8000 / _past.front().timeMs;
    return uint32_t(Fall * double(std::min<int64_t>(arriving, _highest)));
}

uint32_t RateLimit::arrivingLately() const {
    Interval sum;
    for (size_t i = 0; i < std::min(_past.size(), ArrivalIntervals); ++i) {
        // The next report tells of the time of one that is missing too.
        if (_past[i].bytes == 0)
            continue;
        sum.bytes += _past[i].bytes;
        sum.timeMs += _past[i].timeMs;
    }
    return uint32_t(sum.bytes * 8000 / std::max<int64_t>(sum.timeMs, 1));
}

// A picture that needs less than its share never tries the limit, which would climb far beyond the link unnoticed.
uint32_t RateLimit::ceiling() const {
    int queued = 0;
    for (size_t i = 0; i < std::min(_past.size(), ShortQueueIntervals); ++i)
        queued += _past[i].queued;
    const bool isStillNarrow = queued > 1 && _sinceFall.elapsed() <= LongestPauseMs;
    return isStillNarrow ? std::clamp(_carried, _rate, _highest) : _highest;
}

void RateLimit::update(std::optional<uint32_t> receiversEstimate) {
    const int64_t intervalMs = _sinceUpdate.elapsed();
    // Each millisecond that a queue grows is one of sound that has to be made up.
    if (!_sinceUpdate.restartAfter(_queueStands && _fresh > 0 ? IntervalMs / 2 : IntervalMs))
        return;
    if (_current.timeMs <= 0)
        _current.timeMs = intervalMs;
    _past.push_front(std::exchange(_current, {}));
    _past.resize(std::min(_past.size(), KeptIntervals));
    const uint32_t arriving = belowArriving();
    const QueueKind queue = kindOfQueue(arriving);
    _queueStands = _queueStands && queue != QueueKind::Unheard;
    _fresh = std::min(_fresh + 1, LossIntervals);
    if (_fresh <= 0) {
        // The fall may have been reckoned from an interval in which the link was still wide for a while.
        const int borne = _ownLossPercent + HeavyLossPercent;
        if (!_trial && 100 * _past.front().lost > borne * _past.front().expected)
            _rate = std::clamp(arriving, Lowest, _rate);
        return;
    }

    learnOwnLoss();
    followQueue(queue, arriving);
    if (queue == QueueKind::Own || isLossHeavy()) {
        if (_queueStands)
            _trial.reset();
        else if (!_trial && lossPercent() <= MostOwnLossPercent)
            _trial = {_rate, lossPercent()};
        const uint32_t fallen = std::min(uint32_t(Fall * _rate), arriving);
        _carried = uint32_t(fallen / Fall);
        _rate = std::max(Lowest, std::clamp(receiversEstimate.value_or(fallen), fallen / 4 * 3, fallen));
        beginPause();
    } else if (_sinceFall.elapsed() > _pauseMs) {
        _rate = std::min(ceiling(), uint32_t(Climb * _rate));
    }
}

void RateLimit::fallBelow(uint32_t arriving) {
    if (isQueueOfOthers())
        return;
    if (!_queue)
        _queue = {_newestDelay, uint32_t(Fall * arriving), _rate};
    fallTo(uint32_t(MuchLess * arriving));
}

void RateLimit::fallTo(uint32_t rate) {
    rate = std::max(rate, Lowest);
    if (rate >= _rate)
        return;
    _rate = rate;
    _carried = rate + rate / 2;
    _trial.reset();
    beginPause();
}

void RateLimit::beginPause() {
    if (_sinceFall.elapsed() > _pauseMs + ClimbMs)
        _pauseMs = ShortestPauseMs;
    else if (_sinceFall.elapsed() > _pauseMs)
        _pauseMs = std::min(2 * _pauseMs, LongestPauseMs);
    _sinceFall.restart();
    // The queue takes two intervals to drain.
    _fresh = -2;
}

} // namespace peers
