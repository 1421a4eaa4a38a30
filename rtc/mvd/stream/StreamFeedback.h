#pragma once

#include "rtc/mme/common/ModuleTimer.h"
#include "rtc/mvd/stream/StreamState.h"

namespace rtc::mvd {

/// A stream's RTP and RTCP features: header extensions, feedback, repair of loss, and key frames.
class StreamFeedback {
public:
    /// The extension type of application data.
    static constexpr uint32_t AppExtension = 3;

    StreamFeedback(StreamState& stream, ModuleTask task)
        : _stream(stream), _settings(stream.transport), _task(std::move(task)) {}

    int RtcpEnable(bool on);
    int RtcpAppSend(uint8_t subtype, uint32_t name, ByteSpan data);
    /// What the peer reports of our packets, and our own counts. Neither is touched while the stream is suspended.
    int RtcpGetSta(qivmme::VideoRtcpStatistics& reported, qivmme::VideoDataCounters& counters) const;
    int RtpSetExt(uint32_t type, uint8_t elementId);
    int SetExternalRtt(uint32_t rttMs);

    int TptEnableFir(bool on);
    int TptEnableTmmbr(bool on);
    int TptEnableNack(bool on);
    int TptSetNackParam(int32_t lowRttMs, int32_t highRttMs);
    int TptEnableRtx(bool on, uint8_t payloadType);
    int TptEnableRpsi(bool on);
    int TptEnableSmallNalu(bool on);
    int RedSetParm(const MvdRedParm& parm);
    int SetFECFixedProtection(bool on, uint8_t factor);
    int RUdpSetEnable(bool on);

    int SendKeyFrame();
    int TptSetKeyInterval(uint32_t milliseconds);
    int TptSetKeyRepeat(uint32_t count);
    int TptEnableKeyReqNotify(bool on);
    /// While the stream sends.
    void startKeyFrames();
    void stopKeyFrames() { _keyFrameTimer.stop(); }

    /// At the stream's start. A failure is only logged.
    void applySettings();
    /// For a new channel.
    int restoreExtensions();

private:
    int dropExtensionId(qivmme::VideoHeaderExtension extension) const;
    void showExtensions();
    int applyFir() const;
    int applyProtection() const;
    bool scheduleKeyFrame();
    void KeyframeTmrProc();

    StreamState& _stream;
    TransportSettings& _settings;
    const ModuleTask _task;
    ModuleTimer _keyFrameTimer;
    uint32_t _keyFramesSent = 0;
};

} // namespace rtc::mvd
