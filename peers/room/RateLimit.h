#pragma once

#include "rtc/src/toolbox/Stopwatch.h"

#include <deque>
#include <optional>

namespace peers {

/// How much one direction of a member's link may carry, in bit/s. It starts at its highest, falls below what arrives
/// when a queue stands or much is lost, and after a pause climbs again. Light loss and single late packets don't count.
/// It climbs beyond what the link carried then only once short queues have ceased too, or after a long time.
/// Loss that outlasts a fall is the link's own, as a weak radio's is: the fall is taken back, and that much is borne.
class RateLimit {
public:
    explicit RateLimit(uint32_t highest) : _highest(highest), _rate(highest) {}

    uint32_t rate() const { return _rate; }
    /// Over the last two seconds or so, before any repair.
    int lossPercent() const;
    /// What the link seems to lose also when it isn't full. That is being tried out after a fall for a loss.
    int ownLossPercent() const { return _trial ? _trial->lossPercent : _ownLossPercent; }
    /// Whether the newest packet has waited in a queue.
    bool isQueueing() const { return _sinceQueueing.has_value(); }

    /// Bytes that have arrived. Those that a report tells of come with the time that it covers.
    void addBytes(int64_t bytes, int64_t reportedMs = 0);
    void addPackets(int64_t expected, int64_t lost);
    /// The time that a packet took, off by the difference between two clocks. False when it is so far below that of the
    /// empty link that one of the clocks has been set; the other direction then seems to queue.
    bool addDelay(int32_t ms);
    /// After a clock has been set.
    void forgetDelays();
    /// For a link that is known to have become narrow while nothing tells of what it carries.
    void fallTo(uint32_t rate);
    /// The same where it is known how much arrives through the full queue. If that is the member's own, it is soon
    /// gone.
    void fallBelow(uint32_t arriving);
    /// Call it often. `receiversEstimate` lowers the limit further in a congestion, by up to a quarter.
    void update(std::optional<uint32_t> receiversEstimate = {});

private:
    static constexpr int32_t UnknownDelay = INT32_MAX;

    struct Interval {
        int64_t bytes = 0;
        /// In which they have arrived.
        int64_t timeMs = 0;
        int64_t expected = 0;
        int64_t lost = 0;
        int32_t leastDelay = UnknownDelay;
        /// The delays that show a queue, however short.
        int queued = 0;
    };

    /// A fall for a loss that may be the link's own.
    struct Trial {
        uint32_t rateBefore = 0;
        int lossPercent = 0;
    };

    /// What makes the packets late. A clock that has been set shows at once, by the other direction: see addDelay().
    enum class QueueKind {
        None,
        Own,         ///< the only one that lowers the limit
        Others,      ///< changes when the member sends much less, but stands: another transfer takes what it is left
        StillOthers, ///< stands soon after another transfer was found
        LongerWay,   ///< stays as long when the member sends much less, or more: another network, farther away
        Unheard,     ///< in an outage nothing tells of it
    };

    /// As it was when it first lowered the limit.
    struct Queue {
        int32_t delay = 0;
        uint32_t belowArriving = 0;
        uint32_t rateBefore = 0;
        /// In bit/s, since then.
        uint32_t leastArriving = UINT32_MAX;
    };

    /// As if at least so many packets had been expected.
    int lossPercent(int64_t leastPackets) const;
    int64_t emptyLinkDelay() const;
    bool isLossHeavy() const;
    bool isQueueOfOthers() const;
    void learnOwnLoss();
    QueueKind kindOfQueue(uint32_t belowArriving) const;
    void followQueue(QueueKind kind, uint32_t belowArriving);
    void takeBackFall();
    /// The limit that a fall leads to.
    uint32_t belowArriving() const;
    /// In bit/s, over several intervals.
    uint32_t arrivingLately() const;
    uint32_t ceiling() const;
    /// After every fall, whatever has caused it.
    void beginPause();

    const uint32_t _highest;
    uint32_t _rate;
    /// What arrived in the last congestion.
    uint32_t _carried = 0;
    Interval _current;
    /// The newest first.
    std::deque<Interval> _past;
    /// How many of them are younger than the last fall and its effect.
    int _fresh = 0;
    rtc::Stopwatch _sinceUpdate;
    rtc::Stopwatch _sinceFall = rtc::Stopwatch::due();
    int64_t _pauseMs = 0;
    std::optional<rtc::Stopwatch> _sinceQueueing;
    bool _queueStands = false;
    std::optional<Queue> _queue;
    /// Since it was last found that a queue isn't the member's.
    std::optional<rtc::Stopwatch> _sinceQueueOfOthers;
    int32_t _newestDelay = UnknownDelay;
    int _ownLossPercent = 0;
    std::optional<Trial> _trial;
};

} // namespace peers
