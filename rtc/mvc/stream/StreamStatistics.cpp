#include "rtc/mvc/stream/StreamStatistics.h"

#include "rtc/mme/common/QualityRating.h"
#include "rtc/mvc/stream/TrafficTotals.h"
#include "rtc/src/clock/Clock.h"

#include <utility>

namespace rtc::mvc {

using namespace std::chrono_literals;
using qivmme::AudioCodec;
using qivmme::VoiceDataCounters;
using qivmme::VoiceRtcpStatistics;

namespace {

/// The peer's reports say little before that.
constexpr auto ReportsSettle = 5s;
/// A spell of sending that is no longer doesn't count towards the average bit rate.
constexpr auto NegligibleSpell = 2s;

constexpr std::array<std::string_view, 2> SummaryLabels{"  Packets:", "  BitRate:"};
enum : size_t { SummaryPackets = 1, SummaryBitRate };
/// From a direction's row of packets.
enum : size_t { LostOffset = 1, LossRatioOffset, JitterOffset, BitRateOffset };

uint32_t ratingOf(const VoiceRtcpStatistics& report) {
    return rateQuality(report.rttMs, report.lossPercent, report.jitterMs);
}

double kbitPerSecond(uint32_t bytes, std::chrono::nanoseconds time) {
    return bytes * 8e6 / double(time.count());
}

} // namespace

StreamStatistics::Direction::Direction(MvcDirection whichWay, size_t firstRow)
    : way(whichWay), packetsRow(firstRow), summary(SummaryLabels) {}

StreamStatistics::StreamStatistics(StreamChannel& channel, Sources sources)
    : _channel(channel), _sources(sources), _sent(MvcDirection::Send, row::SentPackets),
      _received(MvcDirection::Receive, row::RecvPackets) {
    _channel.text.setUnavailable(row::SentFecRate);
}

void StreamStatistics::onSending(bool on) {
    if (on) {
        _sent.startedAt = monotonicTime();
        return;
    }
    _pastSendingTime = sendingTime();
    if (std::exchange(_sent.startedAt, std::nullopt))
        _dumped = false;
    _sent.bitRate = 0;
}

void StreamStatistics::onReceiving(bool on) {
    if (on) {
        _received.startedAt = monotonicTime();
        return;
    }
    _received.bitRate = 0;
    _dumped = false;
}

std::vector<MvcEvnt> StreamStatistics::StatsUpdate() {
    const Time now = monotonicTime();
    const auto sent = sendSide(now);
    const auto received = receiveSide();
    show(_sent, sent);
    show(_received, received);
    if (sent && sent->rttMs >= 0)
        _channel.text.setNumber(row::Rtt, sent->rttMs);
    else
        _channel.text.setUnavailable(row::Rtt);

    std::vector<MvcEvnt> events;
    const uint32_t receivedRating = received ? addReceiveSample(*received) : 0;
    announce(_sent, sent ? ratingOf(*sent) : 0, events);
    announce(_received, receivedRating, events);
    _channel.text.set(row::NetworkStatus, qualityName(receivedRating));

    bool fecOn = false;
    _channel.engine.rtpRtcp().GetFECStatus(_channel.number, fecOn);
    const bool counted = sampleTraffic(now, received ? received->cumulativeLost : 0, fecOn);
    if (_sources.adaptiveRate.isEnabled())
        sampleCodecRate(fecOn, events);

    const auto& requests = _sources.media.requests();
    const bool complete = counted && (sent || !requests.send) && (received || !requests.receive);
    if (complete && !std::exchange(_dumped, true))
        _channel.text.writeTo(mvcLog);
    return events;
}

std::optional<VoiceRtcpStatistics> StreamStatistics::sendSide(Time now) const {
    VoiceRtcpStatistics report;
    if (!_sent.startedAt || now - *_sent.startedAt <= ReportsSettle ||
        _channel.engine.rtpRtcp().GetSentRTCPStatistics(_channel.number, report) != 0)
        return std::nullopt;
    return report;
}

std::optional<VoiceRtcpStatistics> StreamStatistics::receiveSide() const {
    VoiceRtcpStatistics report;
    if (!_received.startedAt || _channel.engine.rtpRtcp().GetReceivedRTCPStatistics(_channel.number, report) != 0)
        return std::nullopt;
    return report;
}

void StreamStatistics::show(const Direction& direction, const std::optional<VoiceRtcpStatistics>& report) {
    if (!report) {
        for (const size_t offset : {LostOffset, LossRatioOffset, JitterOffset})
            _channel.text.setUnavailable(direction.packetsRow + offset);
        return;
    }
    _channel.text.setNumber(direction.packetsRow + LostOffset, report->cumulativeLost);
    _channel.text.setNumber(direction.packetsRow + LossRatioOffset, report->lossPercent);
    _channel.text.setNumber(direction.packetsRow + JitterOffset, report->jitterMs);
}

/// Gives the sample's rating, which is the worst when no packet has come since the last.
uint32_t StreamStatistics::addReceiveSample(const VoiceRtcpStatistics& report) {
    const uint32_t before = std::exchange(_highestSequence, report.extendedHighestSequence);
    _rttSum += std::max(report.rttMs, 0);
    _jitterSum += report.jitterMs;
    ++_receiveSamples;
    return before != 0 && before == _highestSequence ? 1 : ratingOf(report);
}

void StreamStatistics::announce(Direction& direction, uint32_t rating, std::vector<MvcEvnt>& events) const {
    if (std::exchange(direction.rating, rating) != rating)
        events.push_back({MVC_EVNT_QUALITY, _channel.streamId, rating, direction.way});
}

bool StreamStatistics::sampleTraffic(Time now, uint32_t lost, bool fecOn) {
    VoiceDataCounters counters;
    if (_channel.engine.rtpRtcp().GetRTCPStatistics(_channel.number, counters) != 0) {
        _channel.text.setUnavailable(row::SentPackets);
        _channel.text.setUnavailable(row::RecvPackets);
        return false;
    }
    if (const uint64_t expected = uint64_t(lost) + counters.packetsReceived; expected != 0)
        _lossPerMille = uint32_t(uint64_t(lost) * 1000 / expected);

    const Time elapsed = now - std::exchange(_lastSampleAt, now).value_or(now);
    if (const auto payloadRate = sampleRate(_sent, counters.packetsSent, counters.bytesSent, elapsed))
        _channel.text.setRate(row::SentFecRate, fecOn ? *payloadRate / 2 : 0);
    sampleRate(_received, counters.packetsReceived, counters.bytesReceived, elapsed);
    return true;
}

/// Gives the kbit/s of the payloads. There is no rate at the first sample, nor when a new channel counts from 0 again.
std::optional<float> StreamStatistics::sampleRate(Direction& direction, uint32_t packets, uint32_t bytes,
                                                  Time elapsed) {
    _channel.text.setNumber(direction.packetsRow, packets);
    direction.summary.setNumber(SummaryPackets, packets);
    const uint32_t packetsBefore = std::exchange(direction.packets, packets);
    const uint32_t newBytes = bytes - std::exchange(direction.bytes, bytes);
    if (elapsed <= Time::zero() || packets < packetsBefore)
        return std::nullopt;

    const double rate = kbitPerSecond(bytesOnTheWire(newBytes, packets - packetsBefore), elapsed);
    direction.bitRate = uint32_t(std::min(rate * 1000, double(UINT32_MAX)));
    _channel.text.setRate(direction.packetsRow + BitRateOffset, rate);
    direction.summary.setRate(SummaryBitRate, rate);
    return kbitPerSecond(newBytes, elapsed);
}

void StreamStatistics::sampleCodecRate(bool fecOn, std::vector<MvcEvnt>& events) {
    int bitRate = 0;
    int packetMs = 0;
    if (_channel.engine.codec().GetCodecRateAndFrameLength(_channel.number, bitRate, packetMs) != 0)
        return;
    _channel.text.setNumber(row::CodecBitRate, bitRate);
    _channel.text.setNumber(row::PacketLength, packetMs);
    if (_sources.protection.isVideoActive())
        return;
    constexpr int HeaderBits = 8 * bytesOnTheWire(0, 1);
    const int kbps = bitRate * (fecOn ? 2 : 1) / 1000 + (packetMs != 0 ? HeaderBits / packetMs : 0);
    events.push_back({MVC_EVNT_SEND_RATE, _channel.streamId, uint32_t(kbps)});
}

StreamStatistics::Time StreamStatistics::sendingTime() const {
    const Time spell = _sent.startedAt ? monotonicTime() - *_sent.startedAt : Time::zero();
    return _pastSendingTime + (spell > NegligibleSpell ? spell : Time::zero());
}

MvcSessionReport StreamStatistics::GetSessionReport() const {
    MvcSessionReport report;
    if (!_channel.isLive())
        return report;
    const auto& network = _sources.network.settings();
    report.remoteAddress = network.remoteIp + ":" + std::to_string(network.remotePort);
    if (AudioCodec codec; _channel.engine.codec().GetSendCodec(_channel.number, codec) == 0) {
        report.codecName = codec.name;
        report.sentBitRate = codec.bitRate / 1000;
        report.packetTime = codec.sampleRate != 0 ? codec.packetSize * 1000 / codec.sampleRate : 0;
        report.rttMs = _rttSum / std::max(_receiveSamples, 1u);
        report.jitterMs = _jitterSum / std::max(_receiveSamples, 1u);
        report.lossPerMille = _lossPerMille;
        report.quality = rateQuality(int(report.rttMs), _lossPerMille / 10, report.jitterMs);
    }
    const auto counters = _channel.counters();
    if (const Time time = sendingTime(); counters && time > Time::zero())
        report.sentBitRate = uint32_t(kbitPerSecond(bytesOnTheWire(counters->bytesSent, counters->packetsSent), time));
    report.receivedBitRateNow = _received.bitRate / 1000;
    report.sentBitRateNow = _sent.bitRate / 1000;

    mvcLog.debug("%s stream %d: %s codec %s; bitrate %d kbps; packet time %d; rtt %d ms; jitter %d; loss ratio %.1f",
                 __func__, _channel.number, report.remoteAddress.c_str(), report.codecName.c_str(), report.sentBitRate,
                 report.packetTime, report.rttMs, report.jitterMs, report.lossPerMille / 10.0);
    return report;
}

MvcTrafficStats StreamStatistics::GetTrafficStatistics() const {
    const VoiceDataCounters counters = _channel.counters().value_or(VoiceDataCounters());
    mvcLog.info("%s stream %d sent %dbps %dbytes %d, recieved %dbps %dbytes %d.", __func__, _channel.number,
                _sent.bitRate, counters.bytesSent, counters.packetsSent, _received.bitRate, counters.bytesReceived,
                counters.packetsReceived);
    return {_sent.bitRate, _received.bitRate, counters};
}

int StreamStatistics::RtcpGetSta(MvcRtcpStats& statistics) const {
    qivmme::VoERTP_RTCP& rtp = _channel.engine.rtpRtcp();
    if (_channel.isMissing() ||
        failed(rtp.GetSentRTCPStatistics(_channel.number, statistics.report), "get rtcp statistics.") ||
        failed(rtp.GetRTCPStatistics(_channel.number, statistics.counters), "get rtp statistics."))
        return ZOS_FAILED;
    statistics.recentLossPercent = statistics.report.fractionLost * 100 / 256;
    return ZOS_OK;
}

} // namespace rtc::mvc
