#pragma once

#include "rtc/media/rate/LostRecorder.h"
#include "rtc/src/client/qod/ArrivalWindow.h"
#include "rtc/src/client/qod/OutageFilter.h"
#include "rtc/src/client/qod/RunningAverage.h"

#include <utility>

namespace rtc::qod {

/// Loss and jitter of the media packets that a session receives. All senders behind the peer share one sequence space.
class QodReceiveStatistics {
public:
    /// Has repeated packets count as lost in the report blocks, which then tell of the link and not of its repair.
    /// Their total, by which the peer protects what it sends, leaves out what a full queue has dropped: more packets
    /// would only keep that full.
    bool reportsLossBeforeRepair = false;

    /// Not for padding. False for a copy, and for a packet that was overtaken.
    bool add(const QodHeaderInfo& header, Ms now);
    /// The newest packet has waited in a full queue, so those that are missing just before it were dropped there.
    void noteFullQueue() { _dropped += std::exchange(_missingBeforeNewest, 0); }

    /// Tells of the time since the call before; nothing until a packet has arrived.
    std::optional<ReportBlock> GetReportBlock(Ms now);
    /// The last block again.
    std::optional<ReceiveReport> lastReport() const;
    Counters counters() const { return _received; }

    std::vector<uint16_t> takeNackList(Ms historyTime, Ms now) { return _arrivals.takeNackList(historyTime, now); }

private:
    bool isNewest(uint16_t seq) const;
    bool isLate(const QodHeaderInfo& header, Ms now) const;
    void updateJitter(const QodHeaderInfo& header, Ms now);

    Counters _received;
    /// Those that did not come by a repetition.
    uint32_t _firstArrivals = 0;
    ArrivalWindow _arrivals;
    /// The wraps in the upper half, the highest sequence number in the lower.
    std::optional<uint32_t> _highest;
    uint32_t _missingBeforeNewest = 0;
    /// By a full queue, since the last report.
    uint32_t _dropped = 0;

    /// In sixteenths of a millisecond.
    int32_t _jitterQ4 = 0;
    Ms _newestArrival = 0;
    Ms _lastArrival = 0;
    /// Of the last packet that was not late.
    uint32_t _lastSendTime = 0;

    uint32_t _reportedHighest = 0;
    uint32_t _reportedPackets = 0;
    std::optional<ReportBlock> _lastBlock;
    RunningAverage _averageJitter;
    qivmme::LostRecorder _lossWindow;
};

} // namespace rtc::qod
