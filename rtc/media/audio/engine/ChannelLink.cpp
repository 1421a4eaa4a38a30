#include "rtc/media/audio/engine/ChannelLink.h"

namespace qivmme::audio {

ChannelLink::ChannelLink(int channel, EngineObserver& observer, rtp::UdpSockets::Listener onDatagram)
    : _channel(channel), _port(channel, std::move(onDatagram)) {
    _engineObserver.set(&observer);
}

void ChannelLink::deliver(const ChannelOutput& output) {
    _media.call([&](rtp::PacketPort& port) {
        for (const rtp::OutgoingPacket& packet : output.packets)
            port.sendRtp(packet);
        for (const VoicePayload& frame : output.bareFrames)
            _frameTransport.call([&](auto& transport) { transport.sendFrame(_channel, frame.data, frame.timestamp); });
    });
    if (output.keepAlive)
        _port.sendRtp(*output.keepAlive);
    if (output.rtcp)
        _port.sendRtcp(*output.rtcp);

    for (const rtp::RtcpApp& app : output.applicationPackets)
        _rtcpObserver.call(
            [&](auto& observer) { observer.onRtcpApplicationData(_channel, app.subtype, app.name, app.data); });
    for (const VoiceEvent event : output.events)
        _engineObserver.call(
            [&](EngineObserver& slot) { slot.call([&](auto& observer) { observer.onVoiceEvent(_channel, event); }); });
    if (output.fileEnded)
        _fileObserver.call([&](auto& observer) { observer.onFileEnded(_channel); });
}

void ChannelLink::close() {
    setSending(false);
    setFrameTransport(nullptr);
    setRtcpObserver(nullptr);
    setFileObserver(nullptr);
    _engineObserver.set(nullptr);
    _port.close();
}

bool ChannelLink::setDscp(int dscp) {
    if (_port.hasTransport() || !_port.setDscp(dscp))
        return false;
    _dscp = dscp;
    return true;
}

} // namespace qivmme::audio
