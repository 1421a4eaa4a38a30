#pragma once

#include "rtc/src/client/qod/QodcPacket.h"
#include "rtc/src/utils/MediaProfile.h"

#include <functional>

namespace vyx {

/// A stream of the voice or of the video component; 0 is none.
using StreamId = uint32_t;
inline constexpr StreamId AllStreams = -1;

using rtc::qod::LayerLevels;

/// Takes a stream's packets, on the engine's threads. `info` is the audio level, or the layers of a video packet.
using PacketSink = std::function<int(StreamId stream, rtc::ByteSpan packet, bool isRtp, uint32_t info)>;

/// Takes an AAC frame or a NAL unit of a push, on the engine's threads. The time stamp counts 90 kHz.
using CodedSink = std::function<int(rtc::ByteSpan data, uint32_t timestamp, bool endsFrame)>;

/// A stream, or the reason why there is none.
struct OpenedStream {
    StreamId id = 0;
    const char* failure = nullptr;
};

struct AdaptiveAspect {
    bool enabled = true;
    float ratio = 0;
};

struct VideoEvent {
    enum Type { CaptureRate, KeyFrameWanted, RenderRate };

    Type type = CaptureRate;
    StreamId stream = 0;
    uint32_t framesPerSecond = 0;
};

/// What a room needs of the voice and the video component. An int is the component's result, 0 for success.
class MediaStreams {
public:
    enum class Statistics { Sent, Received, Config };

    virtual ~MediaStreams() = default;

    /// Our own streams only send, and those of others only receive; the screen's stream does both. Received pictures
    /// are rendered under the id that is given here.
    virtual OpenedStream openAudio(const std::string& actorId, bool own, const MediaProfile& profile,
                                   PacketSink sink) = 0;
    virtual OpenedStream openCamera(const std::string& actorId, bool own, const MediaProfile& profile,
                                    AdaptiveAspect aspect, PacketSink sink) = 0;
    virtual OpenedStream openScreen(const std::string& roomId, const MediaProfile& profile, PacketSink sink) = 0;
    /// These encode the mix of all sound, and a composition of the pictures that are relayed to them.
    virtual OpenedStream openPushAudio(const MediaProfile& profile, CodedSink sink) = 0;
    virtual OpenedStream openPushVideo(const MediaProfile& profile, const DeliverLayersProfile& picture, int mode,
                                       CodedSink sink) = 0;
    /// Both wait for the stream's sink.
    virtual void closeAudio(StreamId stream) = 0;
    virtual void closeVideo(StreamId stream) = 0;

    virtual void receiveAudio(StreamId stream, rtc::ByteSpan packet) = 0;
    virtual void receiveVideo(StreamId stream, rtc::ByteSpan packet) = 0;

    virtual int setAudioSending(StreamId stream, bool on) = 0;
    /// Mixes the file into the sent sound, over and over. An empty path ends that. Takes AllStreams too.
    virtual int sendSoundFile(StreamId stream, const std::string& path) = 0;
    virtual int setAudioFec(StreamId stream, bool on) = 0;

    virtual int setVideoSending(StreamId stream, bool on) = 0;
    /// An empty id takes the source away.
    virtual int setCapture(StreamId stream, const std::string& captureId) = 0;
    virtual int setAdaptiveAspect(StreamId stream, AdaptiveAspect aspect) = 0;
    virtual void setEncoderLevels(StreamId stream, bool keyFrame, const LayerLevels& levels) = 0;
    virtual void sendKeyFrame(StreamId stream) = 0;
    virtual int setVideoFec(StreamId stream, int percent) = 0;
    virtual void setRoundTrip(StreamId stream, uint32_t ms) = 0;

    virtual void attachRelay(StreamId to, StreamId from, VideoKind kind) = 0;
    virtual void detachRelay(StreamId to, StreamId from) = 0;
    /// Writes what a push's video stream encodes to an MP4 file. A recording that runs counts as started.
    virtual int startRecording(StreamId stream, const std::string& path, const DeliverLayersProfile& picture,
                               bool withSound) = 0;
    virtual void stopRecording(StreamId stream) = 0;
    /// The same for all that is played, as AAC.
    virtual int startSoundRecording(const std::string& path) = 0;
    virtual void stopSoundRecording() = 0;

    virtual std::optional<std::string> audioStatistics(StreamId stream, Statistics which) = 0;
    virtual std::optional<std::string> videoStatistics(StreamId stream, Statistics which) = 0;

    /// The listener runs under the video component's lock, for the streams of all rooms.
    virtual void addVideoListener(const void* key, std::function<void(const VideoEvent&)> listener) = 0;
    virtual void removeVideoListener(const void* key) = 0;
};

} // namespace vyx
