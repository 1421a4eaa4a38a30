#include "rtc/media/rtp/Session.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/SecureRandom.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <algorithm>
#include <utility>

namespace qivmme::rtp {
namespace {

constexpr int64_t MsFrom1900To1970 = 2'208'988'800'000;
constexpr int DefaultRttMs = 100;
constexpr size_t MaxAppLength = 1000;
constexpr size_t MaxWaitingApps = 16;
constexpr size_t MaxHeardReports = 64;

/// One for the process, by which a peer knows that our voice and video belong together.
struct ProcessName {
    const std::string cname = rtc::secureRandomText(16);
};

uint32_t middleOf(uint64_t ntpTime) {
    return static_cast<uint32_t>(ntpTime >> 16);
}

} // namespace

Session::Session(int clockRate, int64_t reportIntervalMs)
    : _reportIntervalMs(reportIntervalMs), _ntpOffsetMs(rtc::wallMs() - rtc::monotonicMs() + MsFrom1900To1970),
      _sender(clockRate), _receiver(clockRate) {}

bool Session::addExtension(ExtensionType type, int id) {
    return _sender.extensions().map().add(type, id) && _receiver.extensions().add(type, id);
}

void Session::removeExtension(ExtensionType type) {
    _sender.extensions().map().remove(type);
    _receiver.extensions().remove(type);
}

void Session::setNack(bool on) {
    _nackOn = on;
    _sender.setHistory(on);
}

void Session::setRtx(std::optional<uint8_t> payloadType) {
    _sender.setRtx(payloadType);
    _receiver.setRtx(payloadType);
}

bool Session::sendPictureLoss() {
    if (mayAsk())
        _pending.pictureLoss = _receiver.ssrc();
    return mayAsk();
}

bool Session::sendFullIntraRequest() {
    if (mayAsk())
        _pending.fullIntraRequest = FullIntraRequest{*_receiver.ssrc(), ++_sentFirNumber};
    return mayAsk();
}

bool Session::sendTmmbr(uint32_t bps) {
    if (mayAsk())
        _pending.tmmbr = RateLimit{*_receiver.ssrc(), bps};
    return mayAsk();
}

bool Session::sendReferenceSelection(uint8_t payloadType, rtc::Bytes picture) {
    if (mayAsk())
        _pending.referenceSelection = ReferenceSelection{*_receiver.ssrc(), payloadType, std::move(picture)};
    return mayAsk();
}

bool Session::sendApp(RtcpApp app) {
    if (!_rtcpOn || app.subtype > 31 || app.data.size() % 4 != 0 || app.data.size() > MaxAppLength ||
        _pending.apps.size() >= MaxWaitingApps)
        return false;
    _pending.apps.push_back(std::move(app));
    return true;
}

std::optional<rtc::Bytes> Session::pollRtcp(int64_t nowMs) {
    if (!_rtcpOn)
        return {};
    if (!_nextReportMs)
        _nextReportMs = nowMs + _reportIntervalMs / 4;
    RtcpCompound compound = std::exchange(_pending, {});
    // One application packet to a datagram, so that it fits.
    if (compound.apps.size() > 1) {
        _pending.apps.assign(compound.apps.begin() + 1, compound.apps.end());
        compound.apps.resize(1);
    }
    if (_nackOn)
        compound.nacks = _receiver.takeDueNacks(assumedRttMs(), nowMs);

    if (nowMs >= *_nextReportMs) {
        _nextReportMs = nowMs + _reportIntervalMs / 2 + _reportIntervalMs * rtc::secureRandom<uint8_t>() / 256;
        compound.senderReports = _sender.reports(ntpTime(nowMs), nowMs);
        addReportBlocks(compound, nowMs);
    } else if (compound == RtcpCompound{}) {
        return {};
    }
    compound.ssrc = _sender.ssrc();
    compound.cname = rtc::immortal<ProcessName>().cname;
    rtc::Bytes datagram = compound.write();
    _rtcpSent = _rtcpSent + Counters{1, datagram.size()};
    return datagram;
}

void Session::addReportBlocks(RtcpCompound& compound, int64_t nowMs) {
    compound.reportBlocks = _receiver.takeReports(nowMs);
    for (ReportBlock& block : compound.reportBlocks) {
        if (const auto heard = _heardReports.find(block.ssrc); heard != _heardReports.end()) {
            block.lastSenderReport = heard->second.ntpMiddle;
            block.delaySinceSenderReport = static_cast<uint32_t>((nowMs - heard->second.arrivalMs) * 65536 / 1000);
        }
    }
}

std::optional<Feedback> Session::receiveRtcp(rtc::ByteSpan datagram, int64_t nowMs) {
    auto compound = RtcpCompound::parse(datagram);
    if (!compound)
        return {};
    _rtcpReceived = _rtcpReceived + Counters{1, datagram.size()};
    Feedback feedback;
    if (!_rtcpOn)
        return feedback;

    takeSenderReports(compound->senderReports, nowMs);
    feedback.report = takeReportBlocks(compound->reportBlocks, nowMs);
    for (const Nack& nack : compound->nacks)
        std::ranges::move(_sender.resend(nack, rttMs().value_or(0), nowMs), std::back_inserter(feedback.repetitions));
    feedback.lossStays =
        _sender.takeRepairFailed() || (!_nackOn && feedback.report && feedback.report->fractionLost > 0);
    feedback.pictureLoss = compound->pictureLoss && _sender.owns(*compound->pictureLoss);
    if (const auto& request = compound->fullIntraRequest; request && _sender.owns(request->ssrc))
        feedback.fullIntraRequest = std::exchange(_receivedFirNumber, request->number) != request->number;
    if (compound->remb)
        feedback.maxBitrateBps = compound->remb->bps;
    if (const auto& limit = compound->tmmbr; limit && _sender.owns(limit->ssrc)) {
        feedback.maxBitrateBps = limit->bps;
        _pending.tmmbn = RateLimit{compound->ssrc, limit->bps};
    }
    feedback.apps = std::move(compound->apps);
    return feedback;
}

void Session::takeSenderReports(const std::vector<SenderReport>& reports, int64_t nowMs) {
    if (_heardReports.size() > MaxHeardReports)
        _heardReports.clear();
    for (const SenderReport& report : reports) {
        _heardReports[report.ssrc] = {middleOf(report.ntpTime), nowMs};
        const uint64_t ms = (report.ntpTime >> 32) * 1000 + (((report.ntpTime & UINT32_MAX) * 1000 + (1u << 31)) >> 32);
        _senderClock = SenderClock{static_cast<int64_t>(ms), report.rtpTime};
    }
}

std::optional<Statistics> Session::takeReportBlocks(const std::vector<ReportBlock>& blocks, int64_t nowMs) {
    Statistics report;
    int64_t weights = 0;
    int64_t weightedLoss = 0;
    for (const ReportBlock& block : blocks) {
        if (!_sender.owns(block.ssrc))
            continue;
        // Each stream's loss counts by the number of packets that its block covers.
        ReportBlock& last = _remoteBlocks.try_emplace(block.ssrc, block).first->second;
        const int64_t weight =
            std::max(static_cast<int32_t>(block.extendedHighestSequence - last.extendedHighestSequence), 1);
        weights += weight;
        weightedLoss += weight * block.fractionLost;
        const int64_t packets = static_cast<int32_t>(block.extendedHighestSequence - last.extendedHighestSequence);
        const int64_t lost = int64_t{block.cumulativeLost} - last.cumulativeLost;
        // A packet that comes late makes the loss smaller; by more than the packets, only a peer that starts over does.
        if (lost < -packets)
            _reportedLosses.Clear();
        _reportedPackets += static_cast<uint32_t>(packets);
        _reportedLost += static_cast<uint32_t>(lost);
        last = block;
        report.jitter = std::max(report.jitter, block.jitter);
        if (block.lastSenderReport != 0) {
            const uint32_t trip = middleOf(ntpTime(nowMs)) - block.lastSenderReport - block.delaySinceSenderReport;
            _measuredRttMs = static_cast<int>(std::max<int64_t>(int64_t{static_cast<int32_t>(trip)} * 1000 / 65536, 1));
        }
    }
    if (weights == 0)
        return {};
    report.fractionLost = static_cast<uint8_t>(weightedLoss / weights);
    report.lossPercent = (report.fractionLost * 100u + 128) / 256;
    for (const auto& [ssrc, block] : _remoteBlocks) {
        report.cumulativeLost += static_cast<uint32_t>(std::max(block.cumulativeLost, 0));
        report.extendedHighestSequence += block.extendedHighestSequence;
    }
    _reportedLosses.Add(_reportedLost, _reportedPackets, nowMs);
    _remoteReport = report;
    _remoteReport->lossPercent = _reportedLosses.LossPercent();
    return report;
}

uint64_t Session::ntpTime(int64_t nowMs) const {
    const auto ms = static_cast<uint64_t>(nowMs + _ntpOffsetMs);
    return (ms / 1000) << 32 | (ms % 1000 << 32) / 1000;
}

int Session::assumedRttMs() const {
    return rttMs().value_or(DefaultRttMs);
}

} // namespace qivmme::rtp
