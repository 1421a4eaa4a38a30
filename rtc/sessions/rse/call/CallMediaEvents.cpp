// What the voice and video components say about a call's streams.

#include "rtc/mvd/MvdTransport.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/call/CallMedia.h"

using rtc::mnf::Medium;

namespace rtc::rse {

void CallMedia::onEvent(const MvcEvnt& event) {
    switch (event.id) {
    case MVC_EVNT_RECV_STARTED:
    case MVC_EVNT_RECV_AGAIN:
        return onPacketsArrive(Medium::Audio);
    case MVC_EVNT_RECV_TIMEOUT:
        return onPacketsStop(Medium::Audio);
    case MVC_EVNT_QUALITY:
        if (event.direction != MvcDirection::None) {
            const bool isSend = event.direction == MvcDirection::Send;
            (isSend ? _readings.voiceSendQuality : _readings.voiceReceiveQuality) = event.value;
            onQuality(Medium::Audio, isSend, event.value);
        }
        return;
    default:
        return;
    }
}

void CallMedia::onEvent(const MvdEvnt& event) {
    switch (event.id) {
    case MVD_EVNT_RECV_CODEC:
        return notePictureSize("codec", event.codec.iXRes, event.codec.iYRes);
    case MVD_EVNT_RECV_PICTURE:
        return notePictureSize("orient", event.width, event.height);
    case MVD_EVNT_RENDER_RATE:
        _readings.renderFrameRate = event.value;
        return rseLog.info("ExOnMvdEvnt render framerate %u.", event.value);
    case MVD_EVNT_RECV_STARTED:
    case MVD_EVNT_RECV_AGAIN:
        return onPacketsArrive(Medium::Video);
    case MVD_EVNT_RECV_TIMEOUT:
        return onPacketsStop(Medium::Video);
    case MVD_EVNT_RTCP_APP:
        if (!_monitor)
            rseLog.warn("ProcAvsw not start.");
        else if (!_monitor->receive(event.subtype, event.name))
            rseLog.error("CompProcMvdEvnt unknown subtype %d.", event.subtype);
        return;
    case MVD_EVNT_QUALITY:
        if (event.direction != MvdDirection::None)
            onQuality(Medium::Video, event.direction == MvdDirection::Send, event.value);
        return;
    case MVD_EVNT_IMAGE_CONTROL:
        rseLog.info("ExOnMvdEvnt image time stamp 0x%X.", event.timestamp);
        return _session.notify(MtcCallReceivedMangifiedImageNotification,
                               {{MtcCallImageTimeStampKey, event.timestamp}});
    default:
        return;
    }
}

// A monitor's value travels as the packet's name, and the packet has no data.
VideoMonitor::Sink CallMedia::monitorSink() {
    return {.send = [this](uint8_t subtype, uint32_t value) { Mvd_RtcpAppSend(_video, subtype, value, {}); },
            .onStatus =
                [this](uint32_t status) {
                    _session.notify(MtcCallVideoReceiveStatusChangedNotification, {{MtcCallVideoStatusKey, status}});
                },
            .onSendAdvice =
                [this](bool send) {
                    _session.notify(MtcCallVideoSendAdviceChangedNotification, {{MtcCallSendAdviceKey, send}});
                }};
}

int& CallMedia::networkStatus(Medium medium) {
    return medium == Medium::Audio ? _session.audioNetworkStatus : _session.videoNetworkStatus;
}

void CallMedia::onPacketsArrive(Medium medium) {
    const char* kind = medium == Medium::Video ? "video " : "";
    if (networkStatus(medium) == Disconnected)
        networkStatus(medium) = 0;
    if (_session.state < CallState::Connecting) {
        rseLog.info("sess<%u> conning %sreceived.", _session.id, kind);
        _session.state = CallState::Connecting;
        _session.notify(MtcCallConnectingNotification);
    }
    if (_session.state != CallState::Connecting)
        return rseLog.info("sess<%u> %srtp received.", _session.id, kind);
    rseLog.info("sess<%u> talking %sreceived.", _session.id, kind);
    _session.state = CallState::Talking;
    _session.notify(MtcCallTalkingNotification);
}

void CallMedia::onPacketsStop(Medium medium) {
    networkStatus(medium) = Disconnected;
    notifyNetworkStatus(medium, /*isSend=*/false, Disconnected);
}

void CallMedia::onQuality(Medium medium, bool isSend, uint32_t quality) {
    const int status = quality >= 1 && quality <= 5 ? int(quality) - 3 : 0;
    if (!isSend)
        networkStatus(medium) = status;
    notifyNetworkStatus(medium, isSend, status);
}

void CallMedia::notifyNetworkStatus(Medium medium, bool isSend, int status) const {
    _session.notify(
        MtcCallNetworkStatusChangedNotification,
        {{MtcCallIsVideoKey, medium == Medium::Video}, {MtcCallIsSendKey, isSend}, {MtcCallNetworkStatusKey, status}});
}

void CallMedia::notePictureSize(const char* cause, uint32_t width, uint32_t height) {
    if (std::exchange(_pictureSize, {width, height}) != std::pair(width, height))
        rseLog.info("CompProcMvdEvnt %s changed WxH %ux%u.", cause, width, height);
}

} // namespace rtc::rse
