#pragma once

#include "rtc/src/client/room/MediaStreams.h"

namespace vyx {

/// The rooms' streams on the voice and the video component.
class ComponentStreams final : public MediaStreams {
public:
    OpenedStream openAudio(const std::string& actorId, bool own, const MediaProfile& profile, PacketSink sink) override;
    OpenedStream openCamera(const std::string& actorId, bool own, const MediaProfile& profile, AdaptiveAspect aspect,
                            PacketSink sink) override;
    OpenedStream openScreen(const std::string& roomId, const MediaProfile& profile, PacketSink sink) override;
    OpenedStream openPushAudio(const MediaProfile& profile, CodedSink sink) override;
    OpenedStream openPushVideo(const MediaProfile& profile, const DeliverLayersProfile& picture, int mode,
                               CodedSink sink) override;
    void closeAudio(StreamId stream) override;
    void closeVideo(StreamId stream) override;

    void receiveAudio(StreamId stream, rtc::ByteSpan packet) override;
    void receiveVideo(StreamId stream, rtc::ByteSpan packet) override;

    int setAudioSending(StreamId stream, bool on) override;
    int sendSoundFile(StreamId stream, const std::string& path) override;
    int setAudioFec(StreamId stream, bool on) override;

    int setVideoSending(StreamId stream, bool on) override;
    int setCapture(StreamId stream, const std::string& captureId) override;
    int setAdaptiveAspect(StreamId stream, AdaptiveAspect aspect) override;
    void setEncoderLevels(StreamId stream, bool keyFrame, const LayerLevels& levels) override;
    void sendKeyFrame(StreamId stream) override;
    int setVideoFec(StreamId stream, int percent) override;
    void setRoundTrip(StreamId stream, uint32_t ms) override;

    void attachRelay(StreamId to, StreamId from, VideoKind kind) override;
    void detachRelay(StreamId to, StreamId from) override;
    int startRecording(StreamId stream, const std::string& path, const DeliverLayersProfile& picture,
                       bool withSound) override;
    void stopRecording(StreamId stream) override;
    int startSoundRecording(const std::string& path) override;
    void stopSoundRecording() override;

    std::optional<std::string> audioStatistics(StreamId stream, Statistics which) override;
    std::optional<std::string> videoStatistics(StreamId stream, Statistics which) override;

    void addVideoListener(const void* key, std::function<void(const VideoEvent&)> listener) override;
    void removeVideoListener(const void* key) override;
};

/// The voice component's type for a file that is sent, by its ending; 0 for one that it doesn't know.
uint32_t soundFileType(std::string_view path);

} // namespace vyx
