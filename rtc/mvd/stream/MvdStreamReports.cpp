// What a stream makes of the engine's reports, and its own report of every second.

#include "rtc/mvd/stream/MvdStream.h"

#include "rtc/mme/MmeCommands.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mvd {
namespace {

int64_t nowSeconds() {
    return monotonicMs() / 1000;
}

template <class Figures>
std::optional<Figures> ask(qivmme::ViERTP_RTCP& engine, int (qivmme::ViERTP_RTCP::*query)(int, Figures&), int channel) {
    Figures figures;
    return (engine.*query)(channel, figures) == 0 ? std::optional(figures) : std::nullopt;
}

} // namespace

void MvdStream::raise(MvdEvnt event) const {
    event.streamId = id();
    if (!_closed)
        _context.listeners.notify(event);
}

void MvdStream::onIncomingRate(int frameRate, int kbps) {
    _renderWatch.onIncomingRate(kbps);
    _state.statistics.onIncomingRate(frameRate, kbps);
}

void MvdStream::onRenderFrameRate(int frameRate) {
    const bool begins = _renderWatch.onRenderFrameRate(frameRate, nowSeconds());
    _state.statistics.onRenderFrameRate(frameRate);
    raise({.id = MVD_EVNT_RENDER_RATE, .value = static_cast<uint32_t>(frameRate)});
    if (begins)
        raise({.id = MVD_EVNT_RENDER_STARTED, .value = static_cast<uint32_t>(frameRate)});
}

void MvdStream::onKeyFrameWanted() {
    _state.statistics.onKeyFrameRequested();
    if (_state.transport.keyRequestNotify)
        raise({.id = MVD_EVNT_KEY_FRAME_WANTED});
}

void MvdStream::onNothingDecoded() {
    if (_state.transport.reliableUdp || !_state.transport.fir || !_renderWatch.takeKeyFrameRequest(nowSeconds()))
        return;
    _state.statistics.onKeyFrameRequested();
    mvdLog.info("ProcMvdMsg key frame request iRet = %d.", _vie.rtp.RequestKeyFrame(channel()));
}

void MvdStream::report() {
    using qivmme::ViERTP_RTCP;
    const auto self = shared_from_this();
    const StreamStatistics::Measurements measured{
        .sent = ask(_vie.rtp, &ViERTP_RTCP::GetSentRTCPStatistics, channel()),
        .received = ask(_vie.rtp, &ViERTP_RTCP::GetReceivedRTCPStatistics, channel()),
        .rtp = ask(_vie.rtp, &ViERTP_RTCP::GetRTPStatistics, channel()),
        .total = totalCounters(),
    };
    const StreamStatistics::Activity activity{_sendWanted, _receiveWanted, _state.sending};
    for (const auto& change : _state.statistics.report(measured, activity, monotonicTime()))
        raise({.id = MVD_EVNT_QUALITY, .value = change.level, .direction = change.direction});

    if (!_closed && commandFilesAreOn())
        Mme_CmdFileRun(id(), "mvd");
}

qivmme::VideoDataCounters MvdStream::totalCounters() const {
    qivmme::VideoDataCounters counters;
    if (!_state.isSuspended())
        _vie.rtp.GetTotalDataCounters(channel(), counters);
    return counters;
}

void MvdStream::addTrafficTo(TrafficTotals& totals) const {
    const auto traffic = TrafficStatistics::of(totalCounters());
    totals.sent += traffic.sent.wireBytes();
    totals.received += traffic.received.wireBytes();
}

TrafficStatistics MvdStream::GetTrafficStatistics() const {
    const auto& [sent, received] = _state.statistics.traffic();
    mvdLog.info("%s stream %d sent %dbps %lldbytes %d, recieved %dbps %lldbytes %d.", __func__, channel(), sent.bitRate,
                static_cast<long long>(sent.bytes), sent.packets, received.bitRate,
                static_cast<long long>(received.bytes), received.packets);
    return {sent, received};
}

int MvdStream::GetSessionReport(MvdSessionReport& report) const {
    if (_state.isSuspended())
        return ZOS_FAILED;
    report = _state.statistics.sessionReport(totalCounters(), monotonicTime());
    report.remoteAddress = formatText("%s:%d", _state.transport.remoteIp.c_str(), _state.transport.remoteRtpPort);
    if (qivmme::VideoCodec codec; _vie.codec.GetSendCodec(channel(), codec) == 0) {
        report.codecName = codec.name;
        report.width = codec.width;
        report.height = codec.height;
    }
    mvdLog.debug(
        "%s stream %d: %s codec %s; %dx%d br %d kbps; fr %d;lost %.1f%%; rtt %d; jitter %d; br %d kbps; fr %d;",
        __func__, channel(), report.remoteAddress.c_str(), report.codecName.c_str(), report.width, report.height,
        report.sentBitRate, report.sentFrameRate, report.lossPerMille / 10.0, report.rttMs, report.jitterMs,
        report.receivedBitRate, report.receivedFrameRate);
    return ZOS_OK;
}

} // namespace rtc::mvd
