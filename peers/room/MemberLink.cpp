#include "peers/room/MemberLink.h"

#include "rtc/src/toolbox/Sequence.h"

#include <utility>

namespace peers {
namespace {

using namespace rtc::qod;

/// All layers of the best camera, and a screen.
constexpr uint32_t HighestUpload = 3'000'000;
constexpr uint32_t HighestDownload = 10'000'000;
/// Enough for the sound and a small picture.
constexpr uint32_t JammedDownload = 100'000;
/// Repeats may go so far beyond the limit.
constexpr double RepeatHeadroom = 1.25;
constexpr uint8_t LowestLevel = 1;
/// How often `process` is called.
constexpr int64_t TickMs = 10;
/// Over how many packets the share is averaged: many more than are lost before a link that has just become narrow is
/// known to queue, since further copies would only lengthen that queue.
constexpr int MissedWindow = 1024;

} // namespace

MemberLink::MemberLink(const std::string& name, Send send)
    : _send(std::move(send)), _up(HighestUpload), _down(HighestDownload), _session(name) {
    _session.RegisterSendTransport(this);
    _session.configure(
        {.nackRequests = false, .reportsLossBeforeRepair = true, .detectsUpload = false, .isWithServer = true});
    applyLimits();
}

int MemberLink::SendPacket(rtc::ByteSpan datagram) {
    _send(datagram);
    const auto header = ParseQodHeader(datagram);
    if (!header || header->type == PacketType::Padding)
        return 0;
    const bool isRepeat = !rtc::isNewer(header->seq, _newestSent);
    if (!isRepeat) {
        _newestSent = header->seq;
        _sent[header->seq % _sent.size()] = {uint16_t(datagram.size())};
        _missedShare -= _missedShare / MissedWindow;
    }
    if (deservesCopy(*header, isRepeat))
        _send(datagram);
    return 0;
}

bool MemberLink::deservesCopy(const QodHeader& header, bool isRepeat) const {
    const bool isUrgent = isRepeat || (header.type != PacketType::Audio && header.layerId <= LowestLevel);
    return isUrgent && isLossyWithRoom();
}

bool MemberLink::isLossyWithRoom() const {
    return _soundCopies.isLossy() && !_down.isQueueing() && 2 * int64_t{_session.GetSendRate()} < _down.rate();
}

void MemberLink::sendMedia(const QodHeader& header, rtc::ByteSpan payload) {
    _session.BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
    if (header.type != PacketType::Audio)
        return;
    const RemoteReport report = _session.GetRemoteReport();
    const size_t copies = _soundCopies.count(payload.size(), {.lossPercent = 100 * _missedShare,
                                                              .sent = _session.GetSendRate(),
                                                              .limit = _down.rate(),
                                                              .roundTrip = report.rtt.last,
                                                              .transit = report.transitMs});
    for (const Ms after : std::span(SoundCopiesAfterMs).first(copies))
        _waitingCopies.emplace(rtc::monotonicMs() + after - TickMs / 2,
                               SoundCopy{header, {payload.begin(), payload.end()}});
}

void MemberLink::sendDueCopies() {
    while (!_waitingCopies.empty() && _waitingCopies.begin()->first <= rtc::monotonicMs()) {
        const auto [header, payload] = std::move(_waitingCopies.extract(_waitingCopies.begin()).mapped());
        _session.BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
    }
}

void MemberLink::askForMissing() {
    if (std::vector<uint16_t> missing = _missing.takeDue(); !missing.empty())
        _send(buildQodc({.nacks = std::move(missing)}).value());
}

bool MemberLink::receiveMedia(const QodHeaderInfo& header) {
    _up.addBytes(HeaderSize + header.payloadLength);
    _arriving.add(int64_t(HeaderSize + header.payloadLength), rtc::monotonicTime());
    if (header.type != PacketType::Padding) {
        // What an outage has swallowed is stale, and says nothing of the link.
        if (_sinceMediaUp.elapsed() >= OutageMs)
            _missing = {};
        _sinceMediaUp.restart();
        if (const auto overtaken = _missing.onArrival(header.seq))
            _up.addPackets(*overtaken + 1, *overtaken);
    }
    askForMissing();
    return _session.ReceiveMedia(header);
}

std::optional<KeyFrameRequest> MemberLink::receiveControl(rtc::ByteSpan datagram) {
    const std::optional<QodcInfo> info = parseQodc(datagram);
    if (!info)
        return std::nullopt;
    _up.addBytes(datagram.size());
    if (info->senderReport)
        readReport(*info->senderReport, info->reportBlock);
    if (info->bitrate)
        _membersEstimate = info->bitrate;
    noteMissed(info->nacks);
    _session.ReceiveQodc(datagram);
    // The key frame may have come before the copy of its request.
    const std::optional<KeyFrameRequest>& request = info->keyFrameRequest;
    return request && _keyFrameRequests.isNew(*request, rtc::monotonicMs()) ? request : std::nullopt;
}

void MemberLink::noteMissed(const std::vector<uint16_t>& numbers) {
    if (!numbers.empty())
        _soundCopies.onLoss();
    for (const uint16_t number : numbers)
        if (!std::exchange(_sent[number % _sent.size()].isMissed, true))
            _missedShare += 1. / MissedWindow;
}

void MemberLink::readReport(const SenderReport& report, const std::optional<ReportBlock>& block) {
    if (!_up.addDelay(rtc::wrappingDistance(uint32_t(rtc::wallMs()), report.time)))
        _down.forgetDelays();
    if (!block)
        return;
    // The member's clock when our last report reached it, against ours when that was sent.
    if (block->lastSenderReport != 0 && !_down.addDelay(rtc::wrappingDistance(
                                            report.time - block->delaySinceLastSenderReport, block->lastSenderReport)))
        _up.forgetDelays();
    countArrivals(*block, _lastBlockTime == 0 ? 0 : rtc::wrappingDistance(report.time, _lastBlockTime));
    _lastBlock = *block;
    _lastBlockTime = report.time;
}

void MemberLink::countArrivals(const ReportBlock& block, int32_t reportedMs) {
    const uint32_t expected = block.extendedHighestSeq - _lastBlock.extendedHighestSeq;
    const uint32_t lost = std::min(block.cumulativeLost - _lastBlock.cumulativeLost, expected);
    const bool tellsOfLink = _outagesDown.accepts(block.extendedHighestSeq, _newestSent, rtc::monotonicMs());
    if (!tellsOfLink || reportedMs <= 0 || expected > _sent.size())
        return;
    int64_t bytes = 0;
    for (uint32_t back = 0; back < expected; ++back)
        bytes += _sent[(block.extendedHighestSeq - back) % _sent.size()].size;
    _down.addPackets(expected, lost);
    _down.addBytes(bytes - bytes * lost / std::max(expected, 1U), reportedMs);
}

/// What arrives while all waits in a full queue is what the way up carries. The member's reports would tell so much
/// later. Where the way down isn't known to queue, its limit falls no longer than the jam lasts.
void MemberLink::noticeJam() {
    const Jam before = std::exchange(_jam, _session.jam());
    if (_jam != Jam::None && before == Jam::None)
        _up.fallBelow(uint32_t(8 * _arriving.perSecond(rtc::monotonicTime())));
    if (isJammed() && _down.isQueueing())
        _down.fallTo(JammedDownload);
}

bool MemberLink::process() {
    const bool wasJammed = isJammed();
    noticeJam();
    _up.update();
    _down.update(_membersEstimate);
    applyLimits();
    askForMissing();
    sendDueCopies();
    _session.Process();
    return isJammed() && !wasJammed;
}

uint32_t MemberLink::downRate() const {
    return isJammed() ? std::min(_down.rate(), JammedDownload) : _down.rate();
}

void MemberLink::applyLimits() {
    const uint32_t upKbps = _up.rate() / 1000;
    _session.setRates({.fixedUpload = uint32_t(RepeatHeadroom * _down.rate() / 1000),
                       .fixedDownload = upKbps,
                       .startDownload = upKbps});
}

} // namespace peers
