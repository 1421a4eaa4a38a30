#pragma once

#include "rtc/src/client/room/MediaStreams.h"

#include <map>
#include <set>

namespace support {

/// Streams without an engine, for tests in simulated time. They send packets of the sizes and layers that an encoder
/// would, and count those that they are given. There is no lock.
class SimulatedStreams final : public vyx::MediaStreams {
public:
    struct Received {
        int packets = 0;
        /// Numbers that the sender has used for this layer and level, and that haven't come.
        int missing = 0;
        int keyFrames = 0;
        /// The frames of each spatial layer.
        std::array<int, 4> frames{};
    };

    struct Stream {
        std::string name;
        bool isAudio = false;
        bool sends = false;
        vyx::PacketSink sink{};
        vyx::VideoLayersProfile layers{};
        std::string source{};
        vyx::LayerLevels levels{};
        bool keyFrameDue = false;
        int keyFramesSent = 0;
        int fecPercent = 0;
        Received received{};
        std::multiset<std::string> relayed{};
        /// Sees each packet that the stream is given, with the time at which it was sent.
        std::function<void(int64_t sentMs)> onPacket{};
        /// With these it sends and receives the packets of somebody else, who is asked for a frame thirty times a
        /// second.
        std::function<void(vyx::StreamId id, Stream& stream)> camera{};
        std::function<void(rtc::ByteSpan packet)> viewer{};
        /// For each spatial layer and temporal level.
        std::map<int, uint16_t> lastSent{};
        std::map<int, uint16_t> highestReceived{};
    };

    /// Null when there is none. Video goes by its render id, and the streams of a push by "push".
    Stream* audio(const std::string& actorId) { return find(actorId, true); }
    Stream* video(const std::string& renderId) { return find(renderId, false); }
    size_t openCount() const { return _streams.size(); }

    /// Sends what is due; call it every 10 ms.
    void tick();
    void raise(vyx::VideoEvent::Type type, const std::string& renderId, uint32_t framesPerSecond = 0);

    /// While it is set, no stream opens or begins to send.
    const char* failure = nullptr;
    uint8_t microphoneLevel = 30;
    int soundPacketMs = 60;
    /// The file that is being written.
    std::string recording;

    vyx::OpenedStream openAudio(const std::string& actorId, bool, const vyx::MediaProfile&,
                                vyx::PacketSink sink) override {
        return open({.name = actorId, .isAudio = true, .sink = sink});
    }
    vyx::OpenedStream openCamera(const std::string& actorId, bool own, const vyx::MediaProfile& profile,
                                 vyx::AdaptiveAspect, vyx::PacketSink sink) override {
        return open({.name = actorId, .sends = own, .sink = sink, .layers = profile.getVideoLayersProfile()});
    }
    vyx::OpenedStream openScreen(const std::string& roomId, const vyx::MediaProfile& profile,
                                 vyx::PacketSink sink) override {
        return open({.name = roomId, .sends = true, .sink = sink, .layers = profile.getScreenLayersProfile()});
    }
    vyx::OpenedStream openPushAudio(const vyx::MediaProfile&, vyx::CodedSink) override {
        return open({.name = "push", .isAudio = true});
    }
    vyx::OpenedStream openPushVideo(const vyx::MediaProfile&, const vyx::DeliverLayersProfile&, int,
                                    vyx::CodedSink) override {
        return open({.name = "push"});
    }
    void attachRelay(vyx::StreamId to, vyx::StreamId from, vyx::VideoKind) override {
        _streams.at(to).relayed.insert(_streams.at(from).name);
    }
    void detachRelay(vyx::StreamId to, vyx::StreamId from) override {
        _streams.at(to).relayed.erase(_streams.at(from).name);
    }
    int startRecording(vyx::StreamId, const std::string& path, const vyx::DeliverLayersProfile&, bool) override {
        return startSoundRecording(path);
    }
    void stopRecording(vyx::StreamId) override { recording.clear(); }
    int startSoundRecording(const std::string& path) override {
        recording = path;
        return 0;
    }
    void stopSoundRecording() override { recording.clear(); }
    void closeAudio(vyx::StreamId id) override { _streams.erase(id); }
    void closeVideo(vyx::StreamId id) override { _streams.erase(id); }
    void receiveAudio(vyx::StreamId id, rtc::ByteSpan packet) override { receiveVideo(id, packet); }
    void receiveVideo(vyx::StreamId id, rtc::ByteSpan packet) override;
    int setAudioSending(vyx::StreamId id, bool on) override { return setVideoSending(id, on); }
    int sendSoundFile(vyx::StreamId id, const std::string& path) override { return setCapture(id, path); }
    int setAudioFec(vyx::StreamId id, bool on) override { return setVideoFec(id, on ? 100 : 0); }
    int setVideoSending(vyx::StreamId id, bool on) override {
        _streams.at(id).sends = on && !failure;
        return on && failure ? -1 : 0;
    }
    int setCapture(vyx::StreamId id, const std::string& captureId) override;
    int setAdaptiveAspect(vyx::StreamId, vyx::AdaptiveAspect) override { return 0; }
    void setEncoderLevels(vyx::StreamId id, bool keyFrame, const vyx::LayerLevels& levels) override;
    void sendKeyFrame(vyx::StreamId id) override { _streams.at(id).keyFrameDue = true; }
    int setVideoFec(vyx::StreamId id, int percent) override;
    void setRoundTrip(vyx::StreamId, uint32_t) override {}
    std::optional<std::string> audioStatistics(vyx::StreamId, Statistics) override { return statistics; }
    std::optional<std::string> videoStatistics(vyx::StreamId, Statistics) override { return statistics; }
    void addVideoListener(const void* key, std::function<void(const vyx::VideoEvent&)> listener) override {
        _listeners[key] = listener;
    }
    void removeVideoListener(const void* key) override { _listeners.erase(key); }

    std::optional<std::string> statistics = "  Rows\r\n";

private:
    vyx::OpenedStream open(Stream stream);
    Stream* find(const std::string& name, bool isAudio);
    void sendFrame(vyx::StreamId id, Stream& stream, int frame);

    std::map<vyx::StreamId, Stream> _streams;
    std::map<const void*, std::function<void(const vyx::VideoEvent&)>> _listeners;
    vyx::StreamId _lastId = 0;
    int _ticks = 0;
};

} // namespace support
