#pragma once

#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

class VoERTP_RTCP {
public:
    virtual ~VoERTP_RTCP() = default;

    virtual int RegisterRTCPObserver(int channel, VoERTCPObserver& observer) = 0;
    virtual int DeRegisterRTCPObserver(int channel) = 0;
    virtual int SendApplicationDefinedRTCPPacket(int channel, uint8_t subtype, uint32_t name, rtc::ByteSpan data) = 0;

    /// On: the transport is told each packet's level. `inRtp` puts it into the header extension too (RFC 6464), under
    /// an id of 1 to 14.
    virtual int SetRTPAudioLevelIndicationStatus(int channel, bool on, int extensionId, bool inRtp) = 0;

    /// The peer's report on what we send; fails until one has come.
    virtual int GetSentRTCPStatistics(int channel, VoiceRtcpStatistics& statistics) = 0;
    /// Our own count of what we receive; it needs no RTCP.
    virtual int GetReceivedRTCPStatistics(int channel, VoiceRtcpStatistics& statistics) = 0;
    // These two give the same.
    virtual int GetRTCPStatistics(int channel, VoiceDataCounters& counters) = 0;
    virtual int TotalDataCounters(int channel, VoiceDataCounters& counters) = 0;

    /// With a RED payload type each packet carries the one before it (RFC 2198), without video the two before it. With
    /// -1 the codec's own protection is used, which only Opus has.
    virtual int SetFECStatus(int channel, FecMode mode, int redPayloadType) = 0;
    virtual int GetFECStatus(int channel, bool& on) = 0;
    /// Asks for lost packets by RTCP, and sends those again that the peer asks for.
    virtual int SetNACKFECStatus(int channel, bool on) = 0;

    /// For a channel's own sockets: RTCP shares the RTP port.
    virtual int EnableRtcpMux(int channel, bool on) = 0;
    /// Sends an empty packet of this type whenever nothing has been sent for so long.
    virtual int SetRTPKeepaliveStatus(int channel, bool on, int payloadType, int seconds) = 0;

    /// The file has the rtpdump format.
    virtual int StartRTPDump(int channel, const std::string& path, RtpDirection direction) = 0;
    virtual int StopRTPDump(int channel, RtpDirection direction) = 0;
};

} // namespace qivmme
