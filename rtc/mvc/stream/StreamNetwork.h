#pragma once

#include "rtc/mme/srtp/SrtpContext.h"
#include "rtc/mvc/stream/PacketPath.h"
#include "rtc/mvc/stream/StreamChannel.h"

namespace rtc::mvc {

/// How a stream's packets travel: addresses, RTP and RTCP options, encryption.
class StreamNetwork {
public:
    struct AudioLevel {
        bool enable = false;
        bool inRtp = false;
        uint8_t extensionId = 0;
    };

    struct JitterBuffer {
        int delayMs = -1;
        int packets = -1;
    };

    /// What is kept for a resumption.
    struct Settings {
        std::string remoteIp;
        uint16_t remotePort = 0;
        uint16_t remoteRtcpPort = 0;
        bool rtcpMux = false;
        uint32_t rtpTimeout = 20; ///< s
        uint32_t rtcpTimeout = 0;
        AudioLevel audioLevel;
        JitterBuffer jitterBuffer;
        qivmme::LinkLimits limits;
        uint32_t tos = 0;
    };

    StreamNetwork(StreamChannel& channel, StreamTransport transport);

    const Settings& settings() const { return _settings; }
    /// Whether it hands over bare frames for a live push.
    bool sendsFrames() const { return _path.as<MVC_SEND_EN>(); }

    /// Gives a new channel its sockets or its send callback, and takes the latter from one that is about to go.
    int attach();
    void detach();

    /// An RTCP port of 0 is derived from the RTP port.
    int SetRmtAddr(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort);
    int StrmSetRmtAddr();
    int RtcpEnableMux(bool enable);
    int RtpSetTimeout(uint32_t rtpSeconds, uint32_t rtcpSeconds);
    int IndicateAudioLevel(AudioLevel level);
    int RtcpAppSend(uint8_t subtype, uint32_t name, ByteSpan data);

    int JitbufSetParmX(JitterBuffer buffer);
    int JitbufGetParmX(JitterBuffer& buffer) const;
    int TosSetSend(uint32_t tos);
    int TosGetSend(uint32_t& tos) const;
    int TptSetLimit(const qivmme::LinkLimits& limits);

    /// One datagram from the stream's own RTP or RTCP socket.
    int TptSendData(ByteSpan data, const std::string& ip, uint16_t port, bool fromRtpSocket);
    int TptRecvData(ByteSpan packet);

    int EncrypInit(uint32_t layer, CryptHooks hooks);
    int EncryptEnable(uint32_t layer, bool enable);
    /// Has a new channel use the layers, if any is enabled. Gives the engine's code.
    int restoreEncryption();
    SrtpContext& srtp() { return _srtp; }

    /// Dumps of the sent or the received packets, and playing one as if its packets arrived.
    int RecRtpStart(const std::string& path, qivmme::RtpDirection direction);
    int RecRtpStop(qivmme::RtpDirection direction);
    int SndPlayRtpFileStart(const std::string& path);
    int SndPlayRtpFileStop();

private:
    bool hasNoChannelToPlayInto(const char* operation = __builtin_FUNCTION()) const;

    StreamChannel& _channel;
    qivmme::VoiceEngine& _engine;
    PacketPath _path;
    SrtpContext _srtp;
    Settings _settings;
};

} // namespace rtc::mvc
