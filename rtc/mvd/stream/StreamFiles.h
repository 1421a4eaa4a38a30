#pragma once

#include "rtc/mvd/core/CodecCatalog.h"
#include "rtc/mvd/core/RecordingOptions.h"
#include "rtc/mvd/core/VoiceLink.h"
#include "rtc/mvd/stream/StreamSources.h"

namespace rtc::mvd {

/// A stream's recordings, packet dumps and snapshots.
class StreamFiles final : private qivmme::ViEEffectFilter {
public:
    /// See Mvd_FileRecSendStart.
    struct Recording {
        std::string path;
        uint32_t type = 0;
        uint32_t width = 0;
        uint32_t height = 0;
        uint32_t audioSource = 0;
    };

    StreamFiles(StreamState& stream, const StreamSources& sources, const CodecCatalog& codecs,
                const RecordingOptions& options, VoiceLink& voice)
        : _stream(stream), _sources(sources), _codecs(codecs), _options(options), _voice(voice) {}

    int FileRecSendStart(const Recording& recording);
    int FileRecSendStop();
    int FileRecRecvStart(const Recording& recording);
    int FileRecRecvStop();
    int FileRecCaptStart(const Recording& recording);
    int FileRecCaptStop();
    /// A source may be shared and outlive the stream, but the stream's recording of it may not.
    void endCaptureRecording();

    int FileRecRtpStart(const std::string& path, qivmme::RtpDirection direction) const;
    int FileRecRtpStop(qivmme::RtpDirection direction) const;
    int FilePlayAsRtpStart(const std::string& path) const;
    int FilePlayAsRtpStop() const;

    int FileSnapshotRender(const std::string& path, qivmme::PictureFileType type) const;
    int FileSnapshotCapture(const std::string& path, qivmme::PictureFileType type) const;

private:
    /// The engine's two calls for one kind of recording.
    struct Tap {
        int (qivmme::ViEImageProcess::*registerFilter)(int, qivmme::ViEEffectFilter&);
        int (qivmme::ViEFile::*start)(int, const qivmme::RecordingSettings&);
    };

    int start(const Tap& tap, int sourceId, const Recording& recording, const char* operation = __builtin_FUNCTION());
    std::optional<qivmme::VideoCodec> FileRecGetCodec(uint32_t type) const;
    bool lacksCapture(const char* operation = __builtin_FUNCTION()) const;
    void transform(std::span<uint8_t> i420, int width, int height) override;

    StreamState& _stream;
    const StreamSources& _sources;
    const CodecCatalog& _codecs;
    const RecordingOptions& _options;
    VoiceLink& _voice;
    int _recordedCapture = NoCapture;
};

} // namespace rtc::mvd
