#include "rtc/mvd/stream/StreamNetwork.h"

#include "rtc/mme/common/Addresses.h"

namespace rtc::mvd {
namespace {

/// With the headers around it, such a packet passes a tunnel that takes 1280 bytes.
constexpr int DefaultMtu = 1200;

} // namespace

StreamNetwork::StreamNetwork(StreamState& stream, SendCallback send)
    : _stream(stream), _settings(stream.transport), _path(stream.id, std::move(send)),
      _srtp(
          stream.id, mvdLog, [this](uint32_t layer, CryptHooks hooks) { return EncrypInit(layer, std::move(hooks)); },
          [this](uint32_t layer, bool on) { return EncryptEnable(layer, on); }) {}

void StreamNetwork::setLocalAddress(std::string_view ip, uint16_t port) {
    _settings.localIp = ip;
    _settings.localPort = port;
    _stream.show(Row::LocalIp, ip);
    _stream.show(Row::LocalPort, port);
}

int StreamNetwork::setUpChannel(qivmme::ViENetworkObserver& observer) {
    qivmme::ViENetwork& engine = _stream.vie.network;
    const int channel = _stream.channel;
    const TransportSettings defaults;
    engine.RegisterObserver(channel, observer);
    engine.SetPacketTimeoutNotification(channel, true, static_cast<int>(defaults.longTimeoutSeconds),
                                        static_cast<int>(defaults.shortTimeoutSeconds));
    engine.SetMTU(channel, DefaultMtu);

    if (hasSockets()) {
        const uint16_t port = _settings.localPort;
        mvdLog.info("Set local receiver ip %s, port %d", _settings.localIp.c_str(), port);
        return checked(engine.SetLocalReceiver(channel, port, static_cast<uint16_t>(port + 1), _settings.localIp),
                       "set local receiver.", "StrmOpen");
    }
    engine.RegisterSendTransport(channel, _path);
    if (_path.sendsNalUnits())
        _stream.vie.codec.RegisterSendTransport(channel, _path);
    return ZOS_OK;
}

void StreamNetwork::leaveChannel() const {
    if (sendsPacketsToCallback())
        _stream.vie.network.DeregisterSendTransport(_stream.channel);
}

int StreamNetwork::SetRmtAddr(std::string_view ip, uint16_t rtpPort, uint16_t rtcpPort) {
    if (!checkIp(mvdLog, ip))
        return ZOS_FAILED;
    _settings.remoteIp = ip;
    _settings.remoteRtpPort = rtpPort;
    _settings.remoteRtcpPort = rtcpPort != 0 ? rtcpPort : static_cast<uint16_t>(rtpPort + !_settings.rtcpMux);
    if (!_stream.isSuspended())
        StrmSetRmtAddr();
    return ZOS_OK;
}

int StreamNetwork::StrmSetRmtAddr() {
    if (sendsPacketsToCallback()) {
        mvdLog.info("%s use external transport", __func__);
        return ZOS_OK;
    }
    if (failed(_stream.vie.network.SetSendDestination(_stream.channel, _settings.remoteIp, _settings.remoteRtpPort,
                                                      _settings.remoteRtcpPort),
               "set destination address"))
        return ZOS_FAILED;
    _stream.show(Row::RemoteIp, _settings.remoteIp);
    _stream.show(Row::RemotePort, _settings.remoteRtpPort);
    return ZOS_OK;
}

int StreamNetwork::RtcpEnableMux(bool on) {
    _settings.rtcpMux = on;
    if (sendsPacketsToCallback()) {
        mvdLog.info("%s use external transport.", __func__);
        return ZOS_OK;
    }
    if (_stream.skipsEngine())
        return ZOS_OK;
    return _stream.show(_stream.vie.rtp.EnableRtcpMux(_stream.channel, on), "set rtcp mux enable.", Row::RtcpMux,
                        onOff(on));
}

int StreamNetwork::TptSetMtu(uint32_t bytes) {
    _settings.mtu = bytes;
    if (_stream.skipsEngine())
        return ZOS_OK;
    return checked(_stream.vie.network.SetMTU(_stream.channel, static_cast<int>(bytes)), "set mtu.");
}

int StreamNetwork::TptSetLimit(const qivmme::LinkLimits& limits) {
    _settings.limits = limits;
    if (_stream.skipsEngine())
        return ZOS_OK;
    return checked(_stream.vie.network.SetLimit(_stream.channel, limits), "set limit.");
}

int StreamNetwork::RtpSetTimeout(uint32_t longSeconds, uint32_t shortSeconds) {
    _settings.longTimeoutSeconds = longSeconds;
    _settings.shortTimeoutSeconds = shortSeconds;
    if (!_stream.isSuspended())
        _stream.vie.network.SetPacketTimeoutNotification(_stream.channel, longSeconds != 0 || shortSeconds != 0,
                                                         static_cast<int>(longSeconds), static_cast<int>(shortSeconds));
    return ZOS_OK;
}

int StreamNetwork::TptRecvData(ByteSpan packet) const {
    return Zos_Result(!_stream.isSuspended() && _stream.vie.network.ReceivedRTPPacket(_stream.channel, packet) == 0);
}

int StreamNetwork::TptSendData(ByteSpan data, std::string_view ip, uint16_t port, bool fromRtpSocket) const {
    if (!checkIp(mvdLog, ip))
        return ZOS_FAILED;
    if (_stream.skipsEngine())
        return ZOS_OK;
    const std::string address(ip);
    size_t sent = 0;
    const int result = _stream.vie.network.SendUDPPacket(_stream.channel, data, sent, !fromRtpSocket, port, address);
    return Zos_Result(result == 0 && sent == data.size());
}

int StreamNetwork::EncrypInit(uint32_t layer, CryptHooks hooks) {
    return _path.layers().install(layer, std::move(hooks));
}

int StreamNetwork::EncryptEnable(uint32_t layer, bool on) {
    mvdLog.info("%s layer %d %s.", __func__, layer, enableOrDisable(on));
    const bool wasEncrypting = _path.layers().anyEnabled();
    if (_path.layers().enable(layer, on) != ZOS_OK)
        return ZOS_FAILED;
    if (_stream.skipsEngine() || _path.layers().anyEnabled() == wasEncrypting)
        return ZOS_OK;
    if (wasEncrypting)
        return checked(_stream.vie.encryption.DeregisterExternalEncryption(_stream.channel),
                       "DeregisterExternalEncryption.");
    return checked(restoreEncryption(), "RegisterExternalEncryption.");
}

int StreamNetwork::SetDecodeByPass(DecodeBypass::Callback bypass) {
    // The engine lets go of the old one first.
    if (_bypass && !_stream.isSuspended())
        _stream.vie.codec.DeregisterDecodeProcess(_stream.channel);
    _bypass.reset();
    if (bypass)
        _bypass.emplace(_stream.id, std::move(bypass));
    return _stream.skipsEngine() ? ZOS_OK : applyDecodeBypass();
}

int StreamNetwork::applyDecodeBypass() {
    return _bypass ? _stream.vie.codec.RegisterDecodeProcess(_stream.channel, *_bypass)
                   : _stream.vie.codec.DeregisterDecodeProcess(_stream.channel);
}

int StreamNetwork::restoreEncryption() {
    if (_path.layers().anyEnabled())
        return _stream.vie.encryption.RegisterExternalEncryption(_stream.channel, _path);
    _stream.vie.encryption.DeregisterExternalEncryption(_stream.channel);
    return ZOS_OK;
}

} // namespace rtc::mvd
