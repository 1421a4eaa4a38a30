#include "rtc/mvc/stream/StreamNetwork.h"

#include "rtc/mme/common/Addresses.h"

namespace rtc::mvc {

StreamNetwork::StreamNetwork(StreamChannel& channel, StreamTransport transport)
    : _channel(channel), _engine(channel.engine), _path(channel.streamId, std::move(transport)),
      _srtp(channel.streamId, mvcLog, std::bind_front(&StreamNetwork::EncrypInit, this),
            std::bind_front(&StreamNetwork::EncryptEnable, this)) {
    if (const auto* local = _path.as<LocalAddress>()) {
        _channel.text.set(row::LocalIp, local->ip);
        _channel.text.setNumber(row::LocalPort, local->port);
    }
}

int StreamNetwork::attach() {
    _engine.network().SetPacketTimeoutNotification(_channel.number, true, int(Settings().rtpTimeout), 0);
    const auto* local = _path.as<LocalAddress>();
    mvcLog.info("%s stream@0x%x %s:%d use %s transport.", "StrmOpen", _channel.number, local ? local->ip.c_str() : "",
                local ? local->port : 0, local ? "internal" : "external");
    if (!local) {
        _engine.network().SetExternalTransport(_channel.number, _path, sendsFrames() ? &_path : nullptr);
        return ZOS_OK;
    }
    return checked(_engine.base().SetLocalReceiver(_channel.number, local->port, local->port + 1, local->ip),
                   "set local rtp port", "StrmOpen");
}

void StreamNetwork::detach() {
    if (!_path.as<LocalAddress>())
        _engine.network().DeRegisterExternalTransport(_channel.number);
}

int StreamNetwork::SetRmtAddr(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort) {
    if (!checkIp(mvcLog, ip))
        return ZOS_FAILED;
    _settings.remoteIp = ip;
    _settings.remotePort = rtpPort;
    _settings.remoteRtcpPort = rtcpPort != 0 ? rtcpPort : _settings.rtcpMux ? rtpPort : rtpPort + 1;
    if (_channel.isLive() && failed(StrmSetRmtAddr(), "StrRmtAddr"))
        return ZOS_FAILED;
    _channel.text.set(row::RemoteIp, ip);
    _channel.text.setNumber(row::RemotePort, rtpPort);
    return ZOS_OK;
}

int StreamNetwork::StrmSetRmtAddr() {
    constexpr int KeepAlivePayloadType = 125;
    constexpr int KeepAliveSeconds = 15;
    if (_path.as<MVC_SEND_E>()) {
        mvcLog.info("%s use external transport", __func__);
        return ZOS_OK;
    }
    _engine.rtpRtcp().SetRTPKeepaliveStatus(_channel.number, false, KeepAlivePayloadType, KeepAliveSeconds);
    const auto rtcpPort = _settings.remoteRtcpPort != 0 ? std::optional(_settings.remoteRtcpPort) : std::nullopt;
    return checked(
        _engine.base().SetSendDestination(_channel.number, _settings.remotePort, _settings.remoteIp, rtcpPort),
        "set destination address");
}

int StreamNetwork::RtcpEnableMux(bool enable) {
    if (!_path.as<LocalAddress>()) {
        mvcLog.info("%s use external transport.", __func__);
        return ZOS_OK;
    }
    const int result = _channel.apply(_settings.rtcpMux, enable, "enleab rtcp mux.",
                                      [&](int channel) { return _engine.rtpRtcp().EnableRtcpMux(channel, enable); });
    if (result == ZOS_OK && _channel.isLive())
        _channel.text.setSwitch(row::RtcpMux, enable);
    return result;
}

int StreamNetwork::RtpSetTimeout(uint32_t rtpSeconds, uint32_t rtcpSeconds) {
    _settings.rtpTimeout = rtpSeconds;
    _settings.rtcpTimeout = rtcpSeconds;
    const bool any = rtpSeconds != 0 || rtcpSeconds != 0;
    _engine.network().SetPacketTimeoutNotification(_channel.number, any, int(rtpSeconds), int(rtcpSeconds));
    return ZOS_OK;
}

int StreamNetwork::IndicateAudioLevel(AudioLevel level) {
    return _channel.apply(_settings.audioLevel, level, "enleab audio level indication.", [&](int channel) {
        return _engine.rtpRtcp().SetRTPAudioLevelIndicationStatus(channel, level.enable, level.extensionId,
                                                                  level.inRtp);
    });
}

int StreamNetwork::RtcpAppSend(uint8_t subtype, uint32_t name, ByteSpan data) {
    if (!_channel.isLive()) {
        mvcLog.warn("RtcpAppSend not send when suspended.");
        return ZOS_FAILED;
    }
    return checked(_engine.rtpRtcp().SendApplicationDefinedRTCPPacket(_channel.number, subtype, name, data),
                   "RtcpAppSend send.");
}

int StreamNetwork::JitbufSetParmX(JitterBuffer buffer) {
    return _channel.apply(_settings.jitterBuffer, buffer, "JitbufSetParmX.", [&](int channel) {
        return _engine.base().SetJitterBuffer(channel, buffer.delayMs, buffer.packets);
    });
}

int StreamNetwork::JitbufGetParmX(JitterBuffer& buffer) const {
    buffer = _settings.jitterBuffer;
    if (!_channel.isLive())
        return ZOS_OK;
    return checked(_engine.base().GetJitterBuffer(_channel.number, buffer.delayMs, buffer.packets), "JitbufGetParmX.");
}

int StreamNetwork::TosSetSend(uint32_t tos) {
    return _channel.apply(_settings.tos, tos, "set send tos.",
                          [&](int channel) { return _engine.network().SetSendTOS(channel, int(tos)); });
}

int StreamNetwork::TosGetSend(uint32_t& tos) const {
    int dscp = 0;
    if (_channel.isMissing() || failed(_engine.network().GetSendTOS(_channel.number, dscp), "set send tos."))
        return ZOS_FAILED;
    tos = dscp;
    return ZOS_OK;
}

int StreamNetwork::TptSetLimit(const qivmme::LinkLimits& limits) {
    return _channel.apply(_settings.limits, limits, "set limit.",
                          [&](int channel) { return _engine.network().SetLimit(channel, limits); });
}

int StreamNetwork::TptSendData(ByteSpan data, const std::string& ip, uint16_t port, bool fromRtpSocket) {
    size_t sent = 0;
    return Zos_Result(checkIp(mvcLog, ip) &&
                      _engine.network().SendUDPPacket(_channel.number, data, sent, !fromRtpSocket, port, ip) == 0 &&
                      sent == data.size());
}

int StreamNetwork::TptRecvData(ByteSpan packet) {
    return Zos_Result(_engine.network().ReceivedRTPPacket(_channel.number, packet) == 0);
}

int StreamNetwork::EncrypInit(uint32_t layer, CryptHooks hooks) {
    return _path.layers().install(layer, std::move(hooks));
}

int StreamNetwork::EncryptEnable(uint32_t layer, bool enable) {
    const bool wasEncrypted = _path.layers().anyEnabled();
    if (_path.layers().enable(layer, enable) != ZOS_OK)
        return ZOS_FAILED;
    if (_channel.defers() || wasEncrypted == _path.layers().anyEnabled())
        return ZOS_OK;
    if (wasEncrypted)
        return checked(_engine.encryption().DeRegisterExternalEncryption(_channel.number),
                       "DeregisterExternalEncryption.");
    return checked(restoreEncryption(), "RegisterExternalEncryption.");
}

int StreamNetwork::restoreEncryption() {
    return _path.layers().anyEnabled() ? _engine.encryption().RegisterExternalEncryption(_channel.number, _path) : 0;
}

int StreamNetwork::RecRtpStart(const std::string& path, qivmme::RtpDirection direction) {
    if (_channel.isMissing())
        return ZOS_FAILED;
    return checked(_engine.rtpRtcp().StartRTPDump(_channel.number, path, direction), "start recording rtp packets.");
}

int StreamNetwork::RecRtpStop(qivmme::RtpDirection direction) {
    if (_channel.isMissing())
        return ZOS_FAILED;
    return checked(_engine.rtpRtcp().StopRTPDump(_channel.number, direction), "stop recording rtp packets.");
}

int StreamNetwork::SndPlayRtpFileStart(const std::string& path) {
    if (hasNoChannelToPlayInto())
        return ZOS_FAILED;
    return checked(_engine.file().StartPlayingRtpFile(_channel.number, path), "start play rtp file.");
}

int StreamNetwork::SndPlayRtpFileStop() {
    if (hasNoChannelToPlayInto())
        return ZOS_FAILED;
    _engine.file().StopPlayingRtpFile(_channel.number);
    return ZOS_OK;
}

bool StreamNetwork::hasNoChannelToPlayInto(const char* operation) const {
    if (!_channel.isLive())
        mvcLog.warn("%s failed when suspended.", operation);
    return !_channel.isLive();
}

} // namespace rtc::mvc
