#include "rtc/src/client/qod/QodcSender.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms ReportInterval = 200;
constexpr size_t RememberedReports = 60;
constexpr uint32_t AssumedRttMs = 100;

} // namespace

bool QodcSender::isReportDue(Ms now) const {
    return _reportTimes.empty() || now - _reportTimes.front().ms >= ReportInterval;
}

SenderReport QodcSender::senderReport(Counters sent, Now now) {
    _reportTimes.push_front(now);
    if (_reportTimes.size() > RememberedReports)
        _reportTimes.pop_back();
    return {sent.packets, sent.bytes, now.wall};
}

std::optional<Ms> QodcSender::sendTimeOfReport(uint32_t reportTime) const {
    const auto found = std::ranges::find(_reportTimes, reportTime, &Now::wall);
    return found == _reportTimes.end() ? std::nullopt : std::optional(found->ms);
}

uint32_t QodcSender::bitrateRequest(uint32_t rttMs, Ms now) {
    if (rateController.initialized()) {
        requestedKbps = fixedDownloadKbps
                            ? *fixedDownloadKbps
                            : rateController.UpdateBandwidthEstimate(rttMs ? rttMs : AssumedRttMs, now) / 1000;
    }
    return requestedKbps * 1000;
}

uint32_t QodcSender::downloadEstimate() const {
    return fixedDownloadKbps ? *fixedDownloadKbps * 1000 : rateController.estimate();
}

KeyFrameRequest QodcSender::keyFrameRequest(uint16_t targetIndex, PacketType streamType) {
    _keyFrameCounter = (_keyFrameCounter + 1) % 16;
    return {targetIndex, streamType, _keyFrameCounter};
}

} // namespace rtc::qod
