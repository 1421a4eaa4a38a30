#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/media/api/VoiceTypes.h"

namespace qivmme {

enum class KeyFrameRequestMethod { None = 0, Pli = 1, Fir = 3 };
enum class VideoHeaderExtension { Orientation = 2, Cvo = 3, ApplicationData = 4, PictureId = 5 };

/// A channel's RTP and RTCP: feedback, protection against loss, statistics and header extensions.
class ViERTP_RTCP {
public:
    virtual ~ViERTP_RTCP() = default;

    virtual int SetRTCPStatus(int channel, bool on) = 0;
    virtual int EnableRtcpMux(int channel, bool on) = 0;
    virtual int SetKeyFrameRequestMethod(int channel, KeyFrameRequestMethod method) = 0;
    /// Asks the peer by RTCP; it fails when RTCP is off or no method is set.
    virtual int RequestKeyFrame(int channel) = 0;
    virtual int SetTMMBRStatus(int channel, bool on) = 0;
    virtual int SetRTXStatus(int channel, bool on, int payloadType) = 0;

    /// Switching one of these three on switches the other two off.
    virtual int SetNACKStatus(int channel, bool on) = 0;
    virtual int SetFECStatus(int channel, bool on, int redPayloadType, int fecPayloadType) = 0;
    /// NACK alone below the low round-trip time, FEC alone above the high one, else both; -1 is no threshold.
    virtual int SetHybridNACKFECStatus(int channel, bool on, int redPayloadType, int fecPayloadType, int lowRttMs,
                                       int highRttMs) = 0;
    /// `factor` FEC packets for 255 media packets, in place of a share that follows the reported loss.
    virtual int SetFECFixedProtection(int channel, bool on, uint8_t factor) = 0;
    /// Takes the place of the round trip that RTCP measures.
    virtual int SetExternalEstimatedRtt(int channel, int rttMs) = 0;

    /// What the peer reports about our packets; it fails until a report has come.
    virtual int GetSentRTCPStatistics(int channel, VideoRtcpStatistics& statistics) = 0;
    /// Our own count, with or without RTCP.
    virtual int GetReceivedRTCPStatistics(int channel, VideoRtcpStatistics& statistics) = 0;
    /// RTP packets, without those sent again. The counters are zero on failure.
    virtual int GetRTPStatistics(int channel, VideoDataCounters& counters) = 0;
    /// All traffic, RTCP too.
    virtual int GetTotalDataCounters(int channel, VideoDataCounters& counters) = 0;
    /// Gives the rate that the peer's TMMBR last allowed, and leaves `kbps` as it is when none has come.
    virtual int SetRTCPRefTmmbrToLog(int channel, uint32_t& kbps) = 0;

    /// The length of `data` is a multiple of 4.
    virtual int SendApplicationDefinedRTCPPacket(int channel, uint8_t subtype, uint32_t name, rtc::ByteSpan data) = 0;
    /// Sends up to 15 bytes with each of the next `repeatCount` frames; 0 takes the item back.
    virtual int SendApplicationDefinedRTPExtension(int channel, uint8_t subtype, rtc::ByteSpan data,
                                                   uint8_t repeatCount) = 0;
    virtual int RegisterRtpHeaderExtension(int channel, VideoHeaderExtension extension, int elementId) = 0;
    virtual int DeregisterRtpHeaderExtension(int channel, VideoHeaderExtension extension) = 0;

    virtual int RegisterRTPObserver(int channel, ViERTPObserver& observer) = 0;
    virtual int RegisterRTCPObserver(int channel, ViERTCPObserver& observer) = 0;
    virtual int DeregisterRTCPObserver(int channel) = 0;

    /// Sends an empty packet of this payload type when nothing has been sent for so long.
    virtual int SetRTPKeepAliveStatus(int channel, bool on, int payloadType, int seconds) = 0;
    virtual int StartRTPDump(int channel, const std::string& path, RtpDirection direction) = 0;
    virtual int StopRTPDump(int channel, RtpDirection direction) = 0;
};

} // namespace qivmme
