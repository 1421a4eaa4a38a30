#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/media/api/VideoObservers.h"

namespace qivmme {

/// How a channel's packets come and go: through the caller's transport, or through sockets of its own.
class ViENetwork {
public:
    virtual ~ViENetwork() = default;

    virtual int RegisterObserver(int channel, ViENetworkObserver& observer) = 0;
    /// See PacketTimeoutKind. A time of 0 is never reported.
    virtual int SetPacketTimeoutNotification(int channel, bool on, int longSeconds, int shortSeconds) = 0;
    /// The size of a whole RTP packet, all its headers included.
    virtual int SetMTU(int channel, int bytes) = 0;

    /// The `info` of an RTP packet is its LayerInfo::word.
    virtual int RegisterSendTransport(int channel, Transport& transport) = 0;
    virtual int DeregisterSendTransport(int channel) = 0;
    /// Takes RTP and RTCP alike. It only queues a copy.
    virtual int ReceivedRTPPacket(int channel, rtc::ByteSpan packet) = 0;

    virtual int SetLocalReceiver(int channel, uint16_t rtpPort, uint16_t rtcpPort, const std::string& ip) = 0;
    virtual int SetSendDestination(int channel, const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort) = 0;
    /// Impairs what the channel's own sockets send; refused with the caller's transport.
    virtual int SetLimit(int channel, const LinkLimits& limits) = 0;
    virtual int SendUDPPacket(int channel, rtc::ByteSpan data, size_t& sent, bool useRtcpSocket, uint16_t port,
                              const std::string& ip) = 0;
};

} // namespace qivmme
