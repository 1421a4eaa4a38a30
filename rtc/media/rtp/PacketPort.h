#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/rtp/CallbackSlot.h"
#include "rtc/media/rtp/RtpDump.h"
#include "rtc/media/rtp/Sender.h"
#include "rtc/media/rtp/UdpSockets.h"

namespace qivmme::rtp {

/// Where a channel's packets leave and enter: through the user's transport or its own sockets, the user's encryption,
/// and the dumps, which hold them in the clear. Any thread may call. Sending and admitting call the user's objects, so
/// the channel holds no lock of its own around them.
class PacketPort {
public:
    /// `onDatagram` gets what the own sockets receive, to be passed through `admit`.
    PacketPort(int channel, UdpSockets::Listener onDatagram) : _channel(channel), _onDatagram(std::move(onDatagram)) {}
    ~PacketPort() { close(); }
    /// Takes transport and encryption away and closes the sockets. No callback runs afterwards.
    void close();

    /// Null takes the object away, and waits for a call that is running.
    void setTransport(Transport* transport) { _transport.set(transport); }
    void setEncryption(Encryption* encryption) { _encryption.set(encryption); }
    bool hasTransport() const { return _transport.isSet(); }

    /// Replaces the own sockets; see UdpSockets::open. Refused while there is a transport.
    bool bind(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort);
    /// Without a transport and unbound, it binds any free ports.
    bool setDestination(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort);
    /// RTCP then goes from the RTP socket to the peer's RTP port.
    void setRtcpMux(bool on);
    /// These three fail without own sockets.
    bool setLimits(const LinkLimits& limits);
    bool setDscp(int dscp);
    bool sendDatagram(UdpSockets::Which socket, rtc::ByteSpan datagram, const PacketSource& to);

    bool startDump(RtpDirection direction, const std::string& path);
    void stopDump(RtpDirection direction);

    /// True when the packet has left.
    bool sendRtp(const OutgoingPacket& outgoing) { return send(outgoing.packet.bytes(), false, outgoing.info); }
    bool sendRtcp(rtc::ByteSpan datagram) { return send(datagram, true, 0); }
    /// A received RTP or RTCP packet in the clear; none when the encryption drops it.
    std::optional<rtc::Bytes> admit(rtc::ByteSpan packet, const PacketSource& source = {});

private:
    bool send(rtc::ByteSpan packet, bool rtcp, uint32_t info);
    bool sendBySocket(rtc::ByteSpan packet, bool rtcp);
    void dump(RtpDirection direction, rtc::ByteSpan packet);
    void replaceSockets(std::unique_ptr<UdpSockets> sockets);

    const int _channel;
    const UdpSockets::Listener _onDatagram;
    CallbackSlot<Transport> _transport;
    CallbackSlot<Encryption> _encryption;
    /// The encryption gets one packet at a time in each direction.
    std::mutex _encrypting;
    std::mutex _decrypting;

    std::mutex _mutex;
    std::unique_ptr<UdpSockets> _sockets;
    std::array<PacketSource, 2> _destinations;
    bool _rtcpMux = false;
    std::array<std::optional<RtpDumpWriter>, 2> _dumps;
};

} // namespace qivmme::rtp
