#include "rtc/src/client/qod/QodcReceiver.h"

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <utility>

namespace rtc::qod {
namespace {

constexpr Ms LossInterval = 3000;

} // namespace

void QodcReceiver::onSenderReport(const SenderReport& report, Ms now) {
    _senderReport = {now, report.time};
}

std::optional<uint8_t> QodcReceiver::onReportBlock(const ReportBlock& block, std::optional<Ms> reportSent,
                                                   uint16_t newestSent, Ms now) {
    const ReportBlock last = std::exchange(_report.block, block);
    if (!_outages.accepts(block.extendedHighestSeq, newestSent, now)) {
        _report.block.fractionLost = last.fractionLost;
        if (block.extendedHighestSeq != last.extendedHighestSeq)
            _lossSample.reset();
    }
    _jitter.add(block.jitterMs);
    _report.averageJitterMs = _jitter.value();
    if (reportSent)
        addRoundTrip(now - block.delaySinceLastSenderReport - *reportSent);
    // A peer that has had no report of ours yet names none.
    if (_senderReport && block.lastSenderReport != 0)
        _report.transitMs =
            wrappingDistance(_senderReport->wall - block.delaySinceLastSenderReport, block.lastSenderReport);

    if (_lossSample && now - _lossSample->time <= LossInterval)
        return std::nullopt;
    const auto before = std::exchange(_lossSample, LossSample{block, now});
    // A peer that has started anew counts from 0 again.
    if (!before || block.cumulativeLost < before->block.cumulativeLost ||
        block.extendedHighestSeq == before->block.extendedHighestSeq)
        return std::nullopt;
    return (block.cumulativeLost - before->block.cumulativeLost) * 100 /
           (block.extendedHighestSeq - before->block.extendedHighestSeq);
}

void QodcReceiver::echoSenderReport(ReportBlock& block, Ms now) const {
    if (!_senderReport)
        return;
    block.lastSenderReport = _senderReport->wall;
    block.delaySinceLastSenderReport = now - _senderReport->ms;
}

void QodcReceiver::addRoundTrip(Ms sample) {
    RoundTrip& rtt = _report.rtt;
    rtt.last = std::clamp<Ms>(sample, 1, UINT16_MAX);
    rtt.min = rtt.min == 0 ? rtt.last : std::min(rtt.min, rtt.last);
    rtt.max = std::max(rtt.max, rtt.last);
    _roundTrip.add(rtt.last);
    rtt.average = _roundTrip.value();
}

} // namespace rtc::qod
