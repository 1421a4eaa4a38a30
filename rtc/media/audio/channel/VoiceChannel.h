#pragma once

#include "rtc/media/api/VoEVideoSync.h"
#include "rtc/media/audio/channel/AdaptiveRate.h"
#include "rtc/media/audio/channel/ChannelOutput.h"
#include "rtc/media/audio/channel/ReceiveStream.h"
#include "rtc/media/audio/mixing/SoundStages.h"
#include "rtc/media/rtp/RtpDumpPlayer.h"
#include "rtc/media/rtp/SilenceWatch.h"

namespace qivmme::audio {

/// One voice channel. It is fed with frames, packets and the time; it has no thread and no lock, and calls nobody.
///
///     capture -> input stage -> SendStream -> rtp::Session -> poll
///     receive -> rtp::Session -> ReceiveStream -> output stage -> render
class VoiceChannel {
public:
    /// Which sound of other channels it sends along with the microphone.
    struct Relaying {
        bool wholePlayout = false;
        bool conference = false;
    };

    struct KeepAlive {
        uint8_t payloadType = 0;
        int seconds = 0;
    };

    explicit VoiceChannel(int id);

    void capture(Frame frame, int64_t nowMs, TappedFrames& tapped);
    /// An RTP or RTCP packet in the clear. False when it is dropped.
    bool receive(rtc::Bytes packet, int64_t nowMs);
    Frame render(TappedFrames& tapped);
    /// The others' sound, to be sent with a coming frame.
    void relay(const Frame& frame) { _relayed.push(frame); }
    /// Once a tick.
    ChannelOutput poll(int64_t nowMs);

    SoundStages& stages() { return _stages; }
    SendStream& sendStream() { return _send; }
    ReceiveStream& receiveStream() { return _receive; }
    AdaptiveRate& adaptiveRate() { return _adaptiveRate; }
    rtp::Session& session() { return _session; }
    Relaying& relaying() { return _relaying; }

    bool sending() const { return _sending; }
    bool sendsRtcp() const { return (_sending || _receiving) && _send.codec().format.empty(); }
    void setSending(bool sending);
    void setReceiving(bool receiving, int64_t nowMs);

    bool setSendCodec(const AudioCodec& codec);
    /// None until one has been set.
    std::optional<AudioCodec> sendCodec() const;
    /// `extensionId` is given for a level in the packets too. False for one that is out of range.
    bool setLevelIndication(bool on, std::optional<int> extensionId);
    void setKeepAlive(std::optional<KeepAlive> keepAlive) { _keepAlive = keepAlive; }
    /// 0 is never.
    void setTimeouts(int rtpSeconds, int rtcpSeconds, int64_t nowMs);
    void playDump(std::optional<rtp::RtpDumpPlayer> dump) { _dump = std::move(dump); }
    /// The end of the local file waits until somebody observes it.
    void observeFile() { _fileObserved = true; }

    /// The jitter buffer keeps the greater of these two.
    void setLeastDelayMs(int ms);
    void setSyncDelayMs(int ms);
    int leastDelayMs() const { return _leastDelayMs; }
    std::optional<PlayoutPosition> playoutPosition(int speakerDelayMs) const;

private:
    void send(VoicePayload payload, int64_t nowMs);
    bool receiveRtp(rtc::Bytes packet, int64_t nowMs);
    bool receiveRtcp(rtc::ByteSpan datagram, int64_t nowMs);
    void watchSilence(int64_t nowMs);
    void report(VoiceEvent event);

    SoundStages _stages;
    SendStream _send;
    ReceiveStream _receive;
    rtp::Session _session;
    AdaptiveRate _adaptiveRate;
    Relaying _relaying;
    FrameQueue _relayed;
    ChannelOutput _output;

    bool _sending = false;
    bool _receiving = false;
    bool _sendCodecSet = false;
    bool _tellsLevel = false;
    bool _fileObserved = false;
    std::optional<KeepAlive> _keepAlive;
    std::optional<rtp::RtpDumpPlayer> _dump;
    int _leastDelayMs = 0;
    int _syncDelayMs = 0;

    int _rtpTimeoutSeconds = 0;
    int _rtcpTimeoutSeconds = 0;
    rtp::SilenceWatch _rtpSilence;
    rtp::SilenceWatch _rtcpSilence;
};

} // namespace qivmme::audio
