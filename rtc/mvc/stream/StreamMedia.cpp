#include "rtc/mvc/stream/StreamMedia.h"

#include <utility>

namespace rtc::mvc {

int StreamMedia::SetSend(bool on) {
    _requests.send = on;
    if (_channel.defers())
        return ZOS_OK;
    qivmme::VoEBase& base = _channel.engine.base();
    if (on ? failed(base.StartSend(_channel.number), "start send.")
           : failed(base.StopSend(_channel.number), "stop send."))
        return ZOS_FAILED;
    _listener.onSending(on);
    return ZOS_OK;
}

int StreamMedia::SetRecv(bool on) {
    _requests.receive = on;
    if (_channel.defers())
        return ZOS_OK;
    qivmme::VoEBase& base = _channel.engine.base();
    if (on ? failed(base.StartReceive(_channel.number), "start recv.")
           : failed(base.StopListen(_channel.number), "stop recv."))
        return ZOS_FAILED;
    _listener.onReceiving(on);
    if (!on)
        return ZOS_OK;

    const int rtpTimeout = int(_network.settings().rtpTimeout);
    const int rtcpTimeout = rtpTimeout != 0 ? int(_network.settings().rtcpTimeout) : 0;
    if (_channel.engine.network().SetPacketTimeoutNotification(_channel.number, rtpTimeout != 0, rtpTimeout,
                                                               rtcpTimeout) != 0)
        refuse("start recv set timeout.");
    return ZOS_OK;
}

int StreamMedia::SetPlay(bool on) {
    _requests.play = on;
    if (_channel.defers())
        return ZOS_OK;
    qivmme::VoEBase& base = _channel.engine.base();
    if (on ? failed(base.StartPlayout(_channel.number), "start Play.")
           : failed(base.StopPlayout(_channel.number), "stop Play."))
        return ZOS_FAILED;
    _playoutStopped = !on;
    return ZOS_OK;
}

int StreamMedia::SetRec(bool on) {
    _requests.record = on;
    if (_channel.defers())
        return ZOS_OK;
    if (failed(_channel.engine.volumeControl().SetInputMute(_channel.number, !on), on ? "start Rec." : "stop Rec."))
        return ZOS_FAILED;
    _inputMuted = !on;
    return ZOS_OK;
}

int StreamMedia::DtmfSend(uint8_t event, uint32_t lengthMs, bool inBand) {
    constexpr uint8_t LastKey = 15;
    constexpr uint32_t ExtraLengthMs = 80;
    constexpr int AttenuationDb = 10;
    if (_channel.defers()) {
        _pendingDtmf = {event, lengthMs, inBand};
        return ZOS_OK;
    }
    if (inBand && event > LastKey)
        return refuse("invalid event type.");
    mvcLog.info("%s dtmf[%d] len[%u] inband[%d].", __func__, event, lengthMs, inBand);
    const int code = _channel.engine.dtmf().SendTelephoneEvent(_channel.number, event, !inBand,
                                                               int(lengthMs + ExtraLengthMs), AttenuationDb);
    return checked(code, "send telephone event.");
}

void StreamMedia::sendPendingDtmf() {
    const auto dtmf = std::exchange(_pendingDtmf, std::nullopt);
    if (dtmf && DtmfSend(dtmf->event, dtmf->lengthMs, dtmf->inBand) != ZOS_OK)
        mvcLog.error("%s ResumeStrm->DtmfSend. %d", "ResumeStrm", dtmf->event);
}

} // namespace rtc::mvc
