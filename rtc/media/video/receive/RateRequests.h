#pragma once

#include "rtc/media/rate/RateAllowance.h"
#include "rtc/media/rate/ReceiveBandwidthEstimator.h"
#include "rtc/media/video/send/RateControl.h"

namespace qivmme {

/// Estimates what the path from the peer can carry, and tells the peer its limit by TMMBR. It has no lock.
class RateRequests {
public:
    explicit RateRequests(int channel) : _estimator(channel, _losses) {}

    void onPacket(const rtp::IncomingPacket& incoming, rtp::Session& session, int64_t nowMs);
    void setLimit(const RateControl::ReceiveLimit& limit) { _limit = limit; }
    /// 1 to 5, or 0 without an estimate. It goes by the allowance, since the estimate stays close to what arrives.
    int networkClass() const { return _allowedBps == 0 ? 0 : networkLevel(_allowedBps); }

private:
    LostRecorder _losses;
    ReceiveBandwidthEstimator _estimator;
    RateAllowance _allowance;
    RateControl::ReceiveLimit _limit;
    uint32_t _allowedBps = 0;
    int64_t _lastPacketMs = 0;
    int64_t _silenceEndMs = 0;
};

} // namespace qivmme
