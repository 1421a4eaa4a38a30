// Starting and stopping a stream, and each of its two directions.

#include "rtc/mvd/stream/MvdStream.h"

#include "rtc/src/clock/Clock.h"

namespace rtc::mvd {
namespace {

constexpr int KeepAlivePayload = 126;
constexpr int KeepAliveSeconds = 15;
constexpr std::chrono::seconds ReportPeriod{1};

} // namespace

int MvdStream::ProcStart() {
    if (_state.skipsEngine() || _state.processing) {
        _state.processing = true;
        return ZOS_OK;
    }
    if (_network.hasSockets())
        failed(_vie.rtp.SetRTPKeepAliveStatus(channel(), true, KeepAlivePayload, KeepAliveSeconds),
               "SetRTPKeepAliveStatus.");
    Notifications& observer = _context.observer;
    _vie.codec.RegisterDecoderObserver(channel(), observer);
    _vie.rtp.RegisterRTCPObserver(channel(), observer);
    _vie.rtp.RegisterRTPObserver(channel(), observer);
    _vie.codec.RegisterEncoderObserver(channel(), observer);
    _network.applyDecodeBypass();

    warnObsolete("StrmRenderBuild");
    const int sendResult = _sendWanted ? startSending() : stopSending();
    mvdLog.info("StrmStartTpt start send ret = %d.", sendResult);
    const int receiveResult = _receiveWanted ? startReceiving() : stopReceiving();
    mvdLog.info("StrmStartTpt start recv ret = %d.", receiveResult);
    _feedback.applySettings();
    _encoder.applySettings();
    _state.processing = true;
    _vie.render.RegisterRenderObserver(channel(), observer);
    _state.show(Row::Srtp, onOff(_network.srtp().isEnabled()));

    if (!_reportTimer.startPeriodic(_context.task, ReportPeriod, [this] { report(); }))
        refuse("start stats timer.");
    return Zos_Result(sendResult == ZOS_OK && receiveResult == ZOS_OK);
}

int MvdStream::ProcStop() {
    // Also while suspended, or the resumption would send the camera's picture of a stream that was stopped.
    if (_state.skipsEngine() || !_state.processing) {
        _state.processing = false;
        return ZOS_OK;
    }
    _vie.codec.DeregisterDecoderObserver(channel());
    _vie.rtp.DeregisterRTCPObserver(channel());
    _vie.codec.DeregisterEncoderObserver(channel());
    stopTransport();
    _vie.rtp.SetRTPKeepAliveStatus(channel(), false, KeepAlivePayload, KeepAliveSeconds);
    _reportTimer.stop();
    _state.processing = false;
    return ZOS_OK;
}

void MvdStream::stopTransport() {
    warnObsolete("StrmRenderRelease");
    mvdLog.info("StrmStopTpt stop send ret = %d.", stopSending());
    mvdLog.info("StrmStopTpt stop recv ret = %d.", stopReceiving());
}

int MvdStream::TptSetSend(bool on) {
    _sendWanted = on;
    mvdLog.info("%s set send %s at %s.", __func__, startOrStop(on), _state.processing ? "running" : "idle");
    if (_state.waitsForStart())
        return ZOS_OK;
    const int result = on ? startSending() : stopSending();
    mvdLog.info("%s set send %d ret=%d.", __func__, on, result);
    return result;
}

int MvdStream::TptSetRecv(bool on) {
    _receiveWanted = on;
    mvdLog.info("%s set recv %s at %s.", __func__, startOrStop(on), _state.processing ? "running" : "idle");
    if (_state.waitsForStart())
        return ZOS_OK;
    const int result = on ? startReceiving() : stopReceiving();
    mvdLog.info("%s set recv %d ret=%d.", __func__, on, result);
    return result;
}

int MvdStream::startSending() {
    if (_state.sending)
        return ZOS_OK;
    _sources.connectOwnSources();
    if (_vie.unless(qivmme::ViEAlreadySending, _vie.base.StartSend(channel())) != 0) {
        _sources.disconnect();
        return refuse("start send.", "StrmSetSend");
    }
    mvdLog.debug("StrmSetSend start send.");
    _sources.connectCapture();
    _state.sending = true;

    // A stream that only sends still needs the peer's RTCP.
    if (!_receiveWanted) {
        if (_vie.unless(qivmme::ViEAlreadyReceiving, _vie.base.StartReceive(channel())) != 0)
            return refuse("start receive.", "StrmSetSend");
        _vie.base.StopReceive(channel(), true);
    }
    _feedback.startKeyFrames();
    return ZOS_OK;
}

int MvdStream::stopSending() {
    _sources.disconnect();
    mvdLog.info("StrmSetSend stop send ret = %d", _vie.base.StopSend(channel()));
    _state.sending = false;
    if (!_receiveWanted)
        _vie.base.StopReceive(channel(), false);
    _feedback.stopKeyFrames();
    _state.statistics.onSendingStopped(monotonicTime());
    return ZOS_OK;
}

int MvdStream::startReceiving() {
    const TransportSettings& transport = _state.transport;
    const auto done = [](int result, const char* step) { return !failed(result, step, "StrmSetRecv"); };

    if (!done(_vie.unless(qivmme::ViEAlreadyReceiving, _vie.base.StartReceive(channel())), "start receive.") ||
        !done(_vie.network.SetPacketTimeoutNotification(channel(), transport.longTimeoutSeconds != 0,
                                                        static_cast<int>(transport.longTimeoutSeconds),
                                                        static_cast<int>(transport.shortTimeoutSeconds)),
              "start receive set timeout.") ||
        !done(_vie.unless(qivmme::ViERendererExists, _vie.render.AddRenderer(channel())),
              "Add full display render failed."))
        return ZOS_FAILED;
    _vie.render.RegisterRenderObserver(channel(), _context.observer);
    if (!done(_vie.render.StartRender(channel()), "start display renderer."))
        return ZOS_FAILED;
    return _state.show(_vie.render.SetRenderUniqueId(channel(), _uniqueName), "set render unique id.", Row::RenderName,
                       _uniqueName, "StrmSetRecv");
}

int MvdStream::stopReceiving() {
    _renderWatch.restart();
    if (failed(_vie.base.StopReceive(channel(), _state.sending), "stop receive.", "StrmSetRecv"))
        return ZOS_FAILED;
    mvdLog.info("StrmSetRecv stop render ret = %d.", _vie.render.StopRender(channel()));
    mvdLog.info("StrmSetRecv remove render ret = %d.", _vie.render.RemoveRenderer(channel()));
    _state.statistics.onReceivingStopped(monotonicTime());
    return ZOS_OK;
}

} // namespace rtc::mvd
