#include "rtc/src/client/qod/QodReceiveStatistics.h"

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <cmath>

namespace rtc::qod {
namespace {

/// A packet this far behind the highest means that the sender has started anew.
constexpr int RestartDistance = 1280;
/// A greater change of the transit time is a step of the sender's clock, not jitter.
constexpr Ms MaxJitterSample = 4999;

} // namespace

bool QodReceiveStatistics::add(const QodHeaderInfo& header, Ms now) {
    ++_received.packets;
    _received.bytes += header.payloadLength;
    const bool newest = !_highest || isNewest(header.seq);
    if (newest) {
        if (_highest) {
            const uint16_t advance = header.seq - *_highest;
            *_highest += advance;
            _missingBeforeNewest = advance - 1;
            updateJitter(header, now);
        } else {
            _highest = header.seq;
            _reportedHighest = header.seq - 1u;
        }
        // What an outage has swallowed is stale, and its repeats would only fill the link.
        if (now - _newestArrival >= OutageMs)
            _arrivals = {};
        _arrivals.advanceTo(header.seq, now);
        _newestArrival = now;
        _lastSendTime = header.sendTime;
        ++_firstArrivals;
    } else {
        _arrivals.fill(header.seq, now);
        if (!isLate(header, now)) {
            _lastSendTime = header.sendTime;
            ++_firstArrivals;
        }
    }
    _lastArrival = now;
    return newest;
}

bool QodReceiveStatistics::isNewest(uint16_t seq) const {
    const int distance = wrappingDistance(seq, static_cast<uint16_t>(*_highest));
    return distance > 0 || distance < -RestartDistance;
}

/// Late means later than jitter explains: a retransmission or a probe.
bool QodReceiveStatistics::isLate(const QodHeaderInfo& header, Ms now) const {
    const auto tolerance = std::max<Ms>(1, static_cast<Ms>(2 * std::sqrt(_jitterQ4 >> 4)));
    return now - _lastArrival > wrappingDistance(header.sendTime, _lastSendTime) + tolerance;
}

void QodReceiveStatistics::updateJitter(const QodHeaderInfo& header, Ms now) {
    const Ms change = std::abs(now - _newestArrival - wrappingDistance(header.sendTime, _lastSendTime));
    if (header.sendTime != _lastSendTime && change <= MaxJitterSample)
        _jitterQ4 += (16 * static_cast<int32_t>(change) + 8 - _jitterQ4) >> 4;
}

std::optional<ReportBlock> QodReceiveStatistics::GetReportBlock(Ms now) {
    if (!_highest)
        return std::nullopt;
    // A restart has counted as a wrap, but the numbers that it skipped were not lost.
    const uint32_t advance = *_highest - _reportedHighest;
    const uint32_t expected = advance < 0x8000 ? advance : 0;
    const uint32_t packets = reportsLossBeforeRepair ? _firstArrivals : _received.packets;
    const uint32_t lost = expected - std::min(expected, packets - _reportedPackets);
    const uint32_t dropped = std::exchange(_dropped, 0);
    _reportedHighest = *_highest;
    _reportedPackets = packets;

    _lastBlock = {.fractionLost = static_cast<uint8_t>(expected ? lost * 255 / expected : 0),
                  .cumulativeLost = (_lastBlock ? _lastBlock->cumulativeLost : 0) + lost -
                                    (reportsLossBeforeRepair ? std::min(lost, dropped) : 0),
                  .extendedHighestSeq = *_highest,
                  .jitterMs = static_cast<uint32_t>(_jitterQ4 >> 4)};
    _averageJitter.add(_lastBlock->jitterMs);
    _lossWindow.Add(_lastBlock->cumulativeLost, *_highest, now);
    return _lastBlock;
}

std::optional<ReceiveReport> QodReceiveStatistics::lastReport() const {
    if (!_lastBlock)
        return std::nullopt;
    return ReceiveReport{*_lastBlock, _averageJitter.value(), _lossWindow.LossPercent()};
}

} // namespace rtc::qod
