#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

/// How a channel's packets come and go: through the caller's transport, or through sockets of its own.
class VoENetwork {
public:
    virtual ~VoENetwork() = default;

    /// The `info` of an RTP packet is its level: 0 (loudest) to 127 dB below full scale, or 255 while level indication
    /// is off. `frames` takes the place of `transport` while the send codec has the format "adts".
    virtual int SetExternalTransport(int channel, Transport& transport, VoEFrameTransport* frames = nullptr) = 0;
    virtual int DeRegisterExternalTransport(int channel) = 0;
    /// Takes RTP and RTCP alike, and fails for a packet that it drops. Of the callbacks only the decryption runs in it.
    virtual int ReceivedRTPPacket(int channel, rtc::ByteSpan packet) = 0;

    /// See VoiceEvent. A time of 0 is never reported.
    virtual int SetPacketTimeoutNotification(int channel, bool on, int rtpSeconds, int rtcpSeconds) = 0;

    // These are for a channel's own sockets, and refused with the caller's transport.
    virtual int SetSendTOS(int channel, int dscp) = 0;
    virtual int GetSendTOS(int channel, int& dscp) = 0;
    virtual int SetLimit(int channel, const LinkLimits& limits) = 0;
    virtual int SendUDPPacket(int channel, rtc::ByteSpan data, size_t& sent, bool useRtcpSocket, uint16_t port,
                              const std::string& ip) = 0;
};

} // namespace qivmme
