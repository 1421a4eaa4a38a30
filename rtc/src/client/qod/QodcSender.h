#pragma once

#include "rtc/src/client/qod/ReceiveRateController.h"
#include "rtc/src/client/qod/WadStore.h"

#include <deque>

namespace rtc::qod {

/// What a session remembers of the control items that it sends.
class QodcSender {
public:
    ReceiveRateController rateController;
    WadStore wads;
    std::optional<uint32_t> fixedDownloadKbps;
    /// What the peer was last asked to send.
    uint32_t requestedKbps = 150;

    /// Reports go out every 200 ms, the first at once.
    bool isReportDue(Ms now) const;
    SenderReport senderReport(Counters sent, Now now);
    /// When the sender report with that time stamp went out, if it is one of the last 60.
    std::optional<Ms> sendTimeOfReport(uint32_t reportTime) const;

    /// Renews the estimate, and gives the bit/s to ask the peer for.
    uint32_t bitrateRequest(uint32_t rttMs, Ms now);
    uint32_t downloadEstimate() const;

    KeyFrameRequest keyFrameRequest(uint16_t targetIndex, PacketType streamType);

private:
    /// The newest first.
    std::deque<Now> _reportTimes;
    uint8_t _keyFrameCounter = 0;
};

} // namespace rtc::qod
