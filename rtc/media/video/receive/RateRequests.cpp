#include "rtc/media/video/receive/RateRequests.h"

#include <utility>

namespace qivmme {
namespace {

/// A camera that was switched off, or an outage. Slow pictures come more often.
constexpr int64_t SilenceMs = 2000;
/// Over which the received rate is measured.
constexpr int64_t RateWindowMs = 1000;

} // namespace

void RateRequests::onPacket(const rtp::IncomingPacket& incoming, rtp::Session& session, int64_t nowMs) {
    if (nowMs - std::exchange(_lastPacketMs, nowMs) >= SilenceMs)
        _silenceEndMs = nowMs;
    if (!incoming.transitChangeMs)
        return;
    const rtp::Statistics statistics = *session.receiver().statistics();
    _losses.Add(statistics.cumulativeLost, statistics.extendedHighestSequence, nowMs);
    const rtp::Traffic& received = session.receiver().received();
    const auto rttMs = static_cast<uint16_t>(std::min(session.rttMs().value_or(0), int{UINT16_MAX}));
    const auto estimate = _estimator.UpdateOnPacket(
        *incoming.transitChangeMs, {received.bitRate(nowMs), received.packetRate(nowMs), rttMs}, nowMs);
    if (!estimate || estimate->bps == 0)
        return;

    const bool isRateKnown = nowMs - _silenceEndMs >= RateWindowMs;
    _allowedBps = _allowance.update(estimate->bps, isRateKnown ? std::optional(received.bitRate(nowMs)) : std::nullopt);
    uint32_t bps = _allowedBps;
    if (_limit.fraction < 1) {
        const auto share = static_cast<uint32_t>(static_cast<float>(estimate->bps) * _limit.fraction);
        bps = std::min(bps, std::max(share, _limit.minKbps * 1000));
    }
    session.sendTmmbr(_limit.maxKbps != 0 ? std::min(bps, _limit.maxKbps * 1000) : bps);
}

} // namespace qivmme
