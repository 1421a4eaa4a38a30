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
/// Longer than a client asks, since a packet that we miss is missed by all.
constexpr uint32_t AskAgainForMs = 800;

} // namespace

MemberLink::MemberLink(const std::string& name, Send send)
    : _send(std::move(send)), _up(HighestUpload, RateLimit::Counts::Arrived),
      _down(HighestDownload, RateLimit::Counts::Sent), _session(name) {
    _session.RegisterSendTransport(this);
    _session.EnableNackHistory(true);
    _session.EnableNackRequest(true);
    _session.SetNackHistoryTime(AskAgainForMs);
    _session.SetBandwidthDetectEnable(false);
    applyLimits();
}

int MemberLink::SendPacket(rtc::ByteSpan datagram) {
    _down.addBytes(datagram.size());
    _send(datagram);
    return 0;
}

bool MemberLink::receiveMedia(const QodHeaderInfo& header) {
    _up.addBytes(HeaderSize + header.payloadLength);
    if (const int ahead = rtc::wrappingDistance(header.seq, _highestSeq);
        header.type != PacketType::Padding && ahead > 0) {
        _up.addPackets(ahead, ahead - 1);
        _highestSeq = header.seq;
    }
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
    const int32_t expected = rtc::wrappingDistance(block->extendedHighestSeq, _lastBlock.extendedHighestSeq);
    const int32_t lost = rtc::wrappingDistance(block->cumulativeLost, _lastBlock.cumulativeLost);
    if (expected > 0 && lost >= 0)
        _down.addPackets(expected, lost);
    _lastBlock = *block;
}

void MemberLink::process() {
    _up.update();
    _down.update(_membersEstimate);
    applyLimits();
    _session.Process();
}

void MemberLink::applyLimits() {
    _session.SetStartDownloadBitrate(_up.rate() / 1000);
    _session.SetFixedDownloadBitrate(int(_up.rate() / 1000));
    _session.SetFixedUploadBitrate(int(RepeatHeadroom * _down.rate() / 1000));
}

} // namespace peers
