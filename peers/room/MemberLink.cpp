#include "peers/room/MemberLink.h"

#include "rtc/src/toolbox/Sequence.h"

namespace peers {
namespace {

using namespace rtc::qod;

/// All layers of the best camera, and a screen.
constexpr uint32_t HighestUpload = 3'000'000;
constexpr uint32_t HighestDownload = 10'000'000;
/// Repeats may go so far beyond the limit.
constexpr double RepeatHeadroom = 1.25;
/// Copies go on for so long after the member has last missed a packet.
constexpr int64_t CopyForMs = 10'000;
constexpr uint8_t LowestLevel = 1;

} // namespace

MemberLink::MemberLink(const std::string& name, Send send)
    : _send(std::move(send)), _up(HighestUpload), _down(HighestDownload), _session(name) {
    _session.RegisterSendTransport(this);
    _session.EnableNackHistory(true);
    _session.SetBandwidthDetectEnable(false);
    applyLimits();
}

int MemberLink::SendPacket(rtc::ByteSpan datagram) {
    _send(datagram);
    const auto header = ParseQodHeader(datagram);
    if (!header || header->type == PacketType::Padding)
        return 0;
    _sentSizes[header->seq % _sentSizes.size()] = datagram.size();
    const bool isRepeat = !rtc::isNewer(header->seq, _newestSent);
    if (!isRepeat)
        _newestSent = header->seq;
    if (deservesCopy(*header, isRepeat))
        _send(datagram);
    return 0;
}

bool MemberLink::deservesCopy(const QodHeader& header, bool isRepeat) const {
    const bool isUrgent = isRepeat || header.type == PacketType::Audio || header.layerId <= LowestLevel;
    if (!isUrgent || _sinceLossDown.elapsed() >= CopyForMs)
        return false;
    return !_down.isQueueing() && 2 * int64_t{_session.GetSendRate()} < _down.rate();
}

void MemberLink::askForMissing() {
    if (std::vector<uint16_t> missing = _missing.takeDue(); !missing.empty())
        _send(buildQodc({.nacks = std::move(missing)}).value());
}

bool MemberLink::receiveMedia(const QodHeaderInfo& header) {
    _up.addBytes(HeaderSize + header.payloadLength);
    if (const auto overtaken = header.type == PacketType::Padding ? std::nullopt : _missing.onArrival(header.seq))
        _up.addPackets(*overtaken + 1, *overtaken);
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
    if (!info->nacks.empty())
        _sinceLossDown.restart();
    _session.ReceiveQodc(datagram);
    return info->keyFrameRequest;
}

void MemberLink::readReport(const SenderReport& report, const std::optional<ReportBlock>& block) {
    _up.addDelay(rtc::wrappingDistance(uint32_t(rtc::wallMs()), report.time));
    if (!block)
        return;
    // The member's clock when our last report reached it, against ours when that was sent.
    if (block->lastSenderReport != 0)
        _down.addDelay(rtc::wrappingDistance(report.time - block->delaySinceLastSenderReport, block->lastSenderReport));
    countArrivals(*block, _lastBlockTime == 0 ? 0 : rtc::wrappingDistance(report.time, _lastBlockTime));
    _lastBlock = *block;
    _lastBlockTime = report.time;
}

void MemberLink::countArrivals(const ReportBlock& block, int32_t reportedMs) {
    const uint32_t expected = block.extendedHighestSeq - _lastBlock.extendedHighestSeq;
    const uint32_t lost = std::min(block.cumulativeLost - _lastBlock.cumulativeLost, expected);
    if (reportedMs <= 0 || expected > _sentSizes.size())
        return;
    int64_t bytes = 0;
    for (uint32_t back = 0; back < expected; ++back)
        bytes += _sentSizes[(block.extendedHighestSeq - back) % _sentSizes.size()];
    _down.addPackets(expected, lost);
    _down.addBytes(bytes - bytes * lost / std::max(expected, 1U), reportedMs);
}

void MemberLink::process() {
    _up.update();
    _down.update(_membersEstimate);
    applyLimits();
    askForMissing();
    _session.Process();
}

void MemberLink::applyLimits() {
    _session.SetStartDownloadBitrate(_up.rate() / 1000);
    _session.SetFixedDownloadBitrate(int(_up.rate() / 1000));
    _session.SetFixedUploadBitrate(int(RepeatHeadroom * _down.rate() / 1000));
}

} // namespace peers
