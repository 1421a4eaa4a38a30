#pragma once

#include "rtc/media/api/ViERTP_RTCP.h"
#include "rtc/media/rtp/RtpDumpPlayer.h"
#include "rtc/media/video/receive/DecodeStage.h"
#include "rtc/media/video/receive/KeyFrameWish.h"
#include "rtc/media/video/receive/PacketTimeouts.h"
#include "rtc/media/video/receive/RateRequests.h"
#include "rtc/media/video/send/ViEEncoder.h"

namespace qivmme {

class VoiceEngine;

/// The receiving half of a channel, and its clock. Its thread takes the queued packets, decodes what is due, sends RTCP
/// and makes the periodic reports. Any thread may call it.
class ViEReceiver {
public:
    enum class Reception { Nothing, RtcpOnly, All };

    struct KeepAlive {
        uint8_t payloadType = 0;
        int64_t intervalMs = 0;
    };

    struct Settings {
        KeyFrameRequestMethod keyFrameMethod = KeyFrameRequestMethod::None;
        bool keyFrameCallback = false;
        bool tmmbr = false;
        bool enhanceColors = false;
        std::optional<KeepAlive> keepAlive;
        /// What the peer's TMMBR last allowed.
        std::optional<uint32_t> allowedKbps;
    };

    ViEReceiver(int channel, VideoLink& link, ViEEncoder& encoder, ChannelObservers& observers,
                CallbackSlot<VoiceEngine>& voiceEngine);
    ~ViEReceiver() { end(); }

    /// Starts the thread, which calls `eachSecond` too.
    void run(std::function<void()> eachSecond);
    void end();

    Guarded<Settings>::Access settings() { return _settings.lock(); }
    /// Gives what was received until now.
    Reception setReception(Reception reception);
    void setTimeouts(int longSeconds, int shortSeconds);
    /// None stops the one that plays.
    void playDump(std::optional<rtp::RtpDumpReader> dump);

    /// False when the packet is too long, or too many are waiting. What is not being received is dropped silently.
    bool enqueue(rtc::ByteSpan packet, const PacketSource& source);
    /// By RTCP; false when that is not possible.
    bool requestKeyFrame();
    /// Keeps the pictures in step with this voice channel, and lets the one before go. For one thread at a time.
    void setVoiceChannel(std::optional<int> voiceChannel);
    PictureSource& pictures() { return _decoding.pictures(); }

private:
    struct Arrival {
        rtc::Bytes packet;
        PacketSource source;
        int64_t timeMs = 0;
        /// From a dump, and so not to be decrypted.
        bool clear = false;
    };
    /// A frame that has been shown, by which sound and picture are compared.
    struct Shown {
        uint32_t timestamp = 0;
        int64_t scheduledMs = 0;
    };

    void process();
    /// Waits for packets or for the next thing that is due. None at the end.
    std::optional<std::vector<Arrival>> nextArrivals();
    void receive(Arrival arrival, const Settings& settings);
    void receiveRtp(rtc::Bytes packet, int64_t arrivalMs, const Settings& settings);
    void receiveRtcp(rtc::ByteSpan datagram, int64_t arrivalMs);
    void decodeDueFrame(const Settings& settings);
    void acknowledge(const ReceivedFrame& frame);
    void askForKeyFrameIfStuck(const Settings& settings);
    void reportTimeouts();
    void keepAlive(const KeepAlive& keepAlive);
    void report();
    void synchronise(int voiceChannel);

    const int _channel;
    VideoLink& _link;
    ViEEncoder& _encoder;
    ChannelObservers& _observers;
    CallbackSlot<VoiceEngine>& _voiceEngine;
    Guarded<Settings> _settings;
    Guarded<PacketTimeouts> _timeouts;
    /// Set to `_voiceChannel` while there is one.
    CallbackSlot<const int> _voice;
    int _voiceChannel = 0;

    std::mutex _mutex;
    std::condition_variable _changed;
    bool _ending = false;
    std::atomic<Reception> _reception = Reception::Nothing;
    std::vector<Arrival> _arrivals;
    std::optional<rtp::RtpDumpPlayer> _dump;

    // Only the thread uses these.
    std::function<void()> _eachSecond;
    DecodeStage _decoding;
    RateRequests _rateRequests;
    std::optional<Shown> _shown;
    KeyFrameWish _keyFrameWish;
    std::pair<int, int> _networkClasses;
    std::thread _thread;
};

} // namespace qivmme
