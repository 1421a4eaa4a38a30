#include "rtc/mvd/stream/StreamStatistics.h"

#include "rtc/mme/common/QualityRating.h"
#include "rtc/src/toolbox/Text.h"

#include <utility>

namespace rtc::mvd {
namespace {

using namespace std::chrono_literals;
using qivmme::PacketTimeoutKind;
using qivmme::VideoDataCounters;
using qivmme::VideoRtcpStatistics;

uint32_t jitterMs(const VideoRtcpStatistics& statistics) {
    return statistics.jitter / 90;
}

uint32_t bitRate(uint64_t bytes, StreamStatistics::Time span) {
    return span > 0s ? static_cast<uint32_t>(static_cast<double>(bytes) * 8e9 / static_cast<double>(span.count())) : 0;
}

/// The bandwidth class, from 1 to 5 like the rating and 0 when unknown, caps it.
uint32_t cappedQuality(int rttMs, uint32_t lossPercent, uint32_t jitterMs, int bandwidthClass) {
    const int cap = bandwidthClass == 0 || bandwidthClass == 3 ? 4
                    : bandwidthClass > 3                       ? 5
                                                               : std::max(bandwidthClass, 1);
    return std::min<uint32_t>(rateQuality(rttMs, lossPercent, jitterMs), cap);
}

int classOfBitRate(uint32_t kbps) {
    return kbps < 100 ? 1 : kbps < 200 ? 2 : kbps < 400 ? 3 : kbps < 800 ? 4 : 5;
}

} // namespace

TrafficStatistics TrafficStatistics::of(const VideoDataCounters& counters) {
    return {{0, counters.bytesSent, counters.packetsSent}, {0, counters.bytesReceived, counters.packetsReceived}};
}

void StreamStatistics::Average::add(int64_t value) {
    sum += std::max<int64_t>(value, 0);
    ++count;
}

/// A spell of up to two seconds is too short to say anything about a rate.
StreamStatistics::Time StreamStatistics::Direction::duration(Time now) const {
    return start && now - *start > 2s ? earlier + (now - *start) : earlier;
}

void StreamStatistics::Direction::stop(Time now) {
    earlier = duration(now);
    start.reset();
    latest = {};
}

void StreamStatistics::onCaptureFrameRate(int frameRate) {
    _text.set(Row::CaptureFrameRate, frameRate);
    _text.set(SentRow::CaptureFrameRate, frameRate);
}

void StreamStatistics::onOutgoingRate(const qivmme::EncoderStatistics& encoder, Time now) {
    const std::string rates = formatText("%d/%d", encoder.kbps, encoder.targetKbps);
    _text.set(Row::Qp, encoder.qp);
    _text.set(Row::SentFrames, formatText("%d/%u/%d", encoder.frameRate, _keyRequests, encoder.sliCount));
    _text.set(Row::SentBitrate, rates);
    _text.set(SentRow::Qp, encoder.qp);
    _text.set(SentRow::Frames, formatText("%d/%d", encoder.frameRate, encoder.idrCount));
    _text.set(SentRow::Bitrate, rates);

    if (!_send.start)
        _send.start = now;
    _send.frameRate.add(encoder.frameRate);
    _send.latest.frameRate = encoder.frameRate;
}

void StreamStatistics::onProtectionRate(uint32_t fecBps, uint32_t nackBps) {
    _text.set(Row::FecRate, fecBps / 1000);
    _text.set(Row::NackRate, nackBps / 1000);
}

void StreamStatistics::keepSentSize(int width, int height) {
    if (width == 0 && height == 0)
        return;
    _send.latest.width = width;
    _send.latest.height = height;
}

void StreamStatistics::onEncodedSize(int width, int height) {
    keepSentSize(width, height);
    _text.set(Row::SentResolution, formatText("%ux%u", _send.latest.width, _send.latest.height));
}

void StreamStatistics::onSendLevels(int width, int height, uint32_t levels) {
    keepSentSize(width, height);
    _text.set(SentRow::Resolution, formatText("%ux%u[%X|%X|%X|%X]", _send.latest.width, _send.latest.height,
                                              levels & 0xFF, levels >> 8 & 0xFF, levels >> 16 & 0xFF, levels >> 24));
}

void StreamStatistics::onSendingStopped(Time now) {
    _send.stop(now);
    _logged = false;
}

void StreamStatistics::onPacketTimeout(PacketTimeoutKind kind, Time now) {
    if (kind == PacketTimeoutKind::FirstPacket)
        _receive.start = now;
    if (kind == PacketTimeoutKind::FirstPacket || kind == PacketTimeoutKind::PacketsAgain)
        _receiving = true;
    else if (kind == PacketTimeoutKind::Paused)
        _receiving = false;
}

void StreamStatistics::onNetworkClasses(int receiveClass, int sendClass) {
    _receive.networkClass = receiveClass;
    _send.networkClass = sendClass;
}

void StreamStatistics::onIncomingCodec(std::string_view name, int width, int height) {
    const std::string size = formatText("%dx%d", width, height);
    _text.set(Row::ReceivedCodec, name);
    _text.set(Row::ReceivedResolution, size);
    _text.set(ReceivedRow::Resolution, size);
    _receive.latest.width = width;
    _receive.latest.height = height;
}

void StreamStatistics::onIncomingRate(int frameRate, int kbps) {
    _text.set(Row::ReceivedBitrate, kbps);
    _text.set(Row::ReceivedFrameRate, frameRate);
    _text.set(ReceivedRow::Bitrate, kbps);
    _text.set(ReceivedRow::Frames, formatText("%d/%u", frameRate, _keyRequests));
    _receive.frameRate.add(frameRate);
    _receive.latest.frameRate = frameRate;
}

void StreamStatistics::onRenderFrameRate(int frameRate) {
    _text.set(Row::RenderFrameRate, frameRate);
    _text.set(ReceivedRow::RenderFrameRate, frameRate);
}

void StreamStatistics::onReceivingStopped(Time now) {
    _receive.stop(now);
    _logged = false;
}

std::vector<StreamStatistics::LevelChange> StreamStatistics::report(const Measurements& measured,
                                                                    const Activity& activity, Time now) {
    const auto sent = _send.start && now - *_send.start > 500ms ? measured.sent : std::nullopt;
    const auto received = _receive.start ? measured.received : std::nullopt;
    const uint32_t sendLevel = reportSent(sent);
    const uint32_t receiveLevel = reportReceived(received);
    reportPackets(measured.rtp, received ? received->cumulativeLost : 0);
    _text.set(Row::NetworkStatus, qualityName(_receiving ? receiveLevel : 0));
    measureTraffic(measured.total, now);

    const bool complete =
        (sent || !activity.sendWanted) && (received || !activity.receiveWanted) && measured.rtp && _receiving;
    if (complete && !std::exchange(_logged, true))
        _text.log();

    std::vector<LevelChange> changes;
    if (activity.sending && std::exchange(_send.announcedLevel, sendLevel) != sendLevel)
        changes.push_back({MvdDirection::Send, sendLevel});
    if (_receiving && std::exchange(_receive.announcedLevel, receiveLevel) != receiveLevel)
        changes.push_back({MvdDirection::Receive, receiveLevel});
    return changes;
}

uint32_t StreamStatistics::reportSent(const std::optional<VideoRtcpStatistics>& sent) {
    for (const Row row : {Row::SentLost, Row::SentLostRatio, Row::SentJitter, Row::Rtt})
        _text.set(row, NotAvailable);
    if (!sent)
        return 0;
    _text.set(Row::SentLost, sent->cumulativeLost);
    _text.set(Row::SentLostRatio, sent->lossPercent);
    _text.set(Row::SentJitter, jitterMs(*sent));
    if (sent->rttMs > 0)
        _text.set(Row::Rtt, sent->rttMs);
    return cappedQuality(sent->rttMs, sent->lossPercent, jitterMs(*sent), _send.networkClass);
}

uint32_t StreamStatistics::reportReceived(const std::optional<VideoRtcpStatistics>& received) {
    if (!received) {
        for (const Row row : {Row::ReceivedLost, Row::ReceivedLostRatio, Row::ReceivedJitter})
            _text.set(row, NotAvailable);
        return 0;
    }
    _text.set(Row::ReceivedLost, received->cumulativeLost);
    _text.set(Row::ReceivedLostRatio, received->lossPercent);
    _text.set(Row::ReceivedJitter, jitterMs(*received));
    _rttMs.add(received->rttMs);
    _jitterMs.add(jitterMs(*received));

    // While nothing arrives the figures stand still, and would go on looking good.
    const bool stalled = _lastHighestSequence != 0 && _lastHighestSequence == received->extendedHighestSequence;
    _lastHighestSequence = received->extendedHighestSequence;
    _stalledReports = stalled ? _stalledReports + 1 : 0;
    if (stalled)
        return _stalledReports == 1 ? 2 : 1;
    return cappedQuality(received->rttMs, received->lossPercent, jitterMs(*received), _receive.networkClass);
}

void StreamStatistics::reportPackets(const std::optional<VideoDataCounters>& rtp, uint32_t lost) {
    if (!rtp) {
        _text.set(Row::SentPackets, NotAvailable);
        _text.set(Row::ReceivedPackets, NotAvailable);
        return;
    }
    _text.set(Row::SentPackets, rtp->packetsSent);
    _text.set(SentRow::Packets, rtp->packetsSent);
    _text.set(Row::ReceivedPackets, rtp->packetsReceived);
    _text.set(ReceivedRow::Packets, rtp->packetsReceived);
    if (const uint64_t expected = uint64_t{rtp->packetsReceived} + lost; expected != 0)
        _lossPerMille = static_cast<uint32_t>(uint64_t{lost} * 1000 / expected);
}

void StreamStatistics::measureTraffic(const VideoDataCounters& total, Time now) {
    const TrafficStatistics before = std::exchange(_traffic, TrafficStatistics::of(total));
    const std::optional<Time> since = std::exchange(_trafficTime, now);
    // A resumed stream's channel counts from zero.
    if (!since || _traffic.sent.wireBytes() < before.sent.wireBytes() ||
        _traffic.received.wireBytes() < before.received.wireBytes())
        return;
    _traffic.sent.bitRate = bitRate(_traffic.sent.wireBytes() - before.sent.wireBytes(), now - *since);
    _traffic.received.bitRate = bitRate(_traffic.received.wireBytes() - before.received.wireBytes(), now - *since);
}

MvdSessionReport StreamStatistics::sessionReport(const VideoDataCounters& total, Time now) const {
    MvdSessionReport report{
        .sentBitRate = bitRate(total.bytesSent, _send.duration(now)) / 1000,
        .sentFrameRate = _send.frameRate.value(),
        .lossPerMille = _lossPerMille,
        .rttMs = _rttMs.value(),
        .jitterMs = _jitterMs.value(),
        .receivedBitRate = bitRate(total.bytesReceived, _receive.duration(now)) / 1000,
        .receivedFrameRate = _receive.frameRate.value(),
        .receivedBitRateNow = _traffic.received.bitRate / 1000,
        .receivedFrameRateNow = _receive.latest.frameRate,
        .sentBitRateNow = _traffic.sent.bitRate / 1000,
        .sentFrameRateNow = _send.latest.frameRate,
        .encodedWidth = _send.latest.width,
        .encodedHeight = _send.latest.height,
        .decodedWidth = _receive.latest.width,
        .decodedHeight = _receive.latest.height,
    };
    report.quality =
        cappedQuality(report.rttMs, report.lossPerMille / 10, report.jitterMs, classOfBitRate(report.receivedBitRate));
    return report;
}

} // namespace rtc::mvd
