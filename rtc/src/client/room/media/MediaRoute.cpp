#include "rtc/src/client/room/media/MediaRoute.h"

#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/client/room/media/AdaptationRules.h"

namespace vyx {

LinkStatistics LinkStatistics::of(const rtc::qod::QodQodcImpl& session, uint32_t upEstimate, uint32_t downEstimate) {
    return {.packetsSent = session.GetSendCounters().packets,
            .packetsReceived = session.GetReceiveCounters().packets,
            .sendRate = session.GetSendRate(),
            .receiveRate = session.GetReceiveRate(),
            .upEstimate = upEstimate,
            .downEstimate = downEstimate,
            .downloadLevel = session.GetDownloadLevel(),
            .sent = session.GetRemoteReport(),
            .received = session.GetReceiveReport()};
}

std::optional<int> LinkStatistics::grade() const {
    if (!received)
        return std::nullopt;
    return qualityGrade(sent.rtt.last, received->windowLossPercent, received->block.jitterMs, downloadLevel);
}

} // namespace vyx
