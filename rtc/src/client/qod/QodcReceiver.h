#pragma once

#include "rtc/src/client/qod/OutageFilter.h"
#include "rtc/src/client/qod/RunningAverage.h"

#include <map>

namespace rtc::qod {

/// What a session remembers of the control items that it receives.
class QodcReceiver {
public:
    std::optional<uint32_t> fixedUploadKbps;

    void onSenderReport(const SenderReport& report, Ms now);
    /// `reportSent` is when our sender report that the block names went out, and `newestSent` our newest packet. Gives
    /// the percentage that was lost since the last result, when that is more than three seconds old. What was lost in
    /// an outage doesn't count.
    std::optional<uint8_t> onReportBlock(const ReportBlock& block, std::optional<Ms> reportSent, uint16_t newestSent,
                                         Ms now);
    /// Fills in what lets the peer measure its round trip.
    void echoSenderReport(ReportBlock& block, Ms now) const;

    const RemoteReport& report() const { return _report; }

    /// The sequence number of the last layer request that was accepted, by its type and addressee. A late one from
    /// before we left a room and came back names our former index, and mustn't make the new ones look old.
    std::map<std::pair<uint16_t, uint16_t>, uint16_t> lastWadSeq;

private:
    struct LossSample {
        ReportBlock block;
        Ms time;
    };

    void addRoundTrip(Ms sample);

    RemoteReport _report;
    OutageFilter _outages;
    RunningAverage _jitter;
    RunningAverage _roundTrip;
    /// The stamp of the peer's newest sender report, and when it arrived.
    std::optional<Now> _senderReport;
    std::optional<LossSample> _lossSample;
};

} // namespace rtc::qod
