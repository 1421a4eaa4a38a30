#include "rtc/mvd/stream/StreamFiles.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

using qivmme::ViEFile;
using qivmme::ViEImageProcess;

enum RecordType : uint32_t { Raw = 11, Vp8InAvi = 12, RawInAvi = 13, H264InAvi = 14, H264InMp4 = 15 };

constexpr uint32_t AacFileType = 10;

} // namespace

std::optional<qivmme::VideoCodec> StreamFiles::FileRecGetCodec(uint32_t type) const {
    if (type == Raw || type == RawInAvi)
        return _codecs.engineCodec("I420");
    if (type != Vp8InAvi && type != H264InAvi && type != H264InMp4)
        return std::nullopt;
    const char* const name = type == Vp8InAvi ? "VP8" : "H264";
    if (std::ranges::any_of(_codecs.entries(), [name](const CodecEntry& entry) { return entry.record.pcName == name; }))
        return _codecs.engineCodec(name);
    mvdLog.error("FileRecGetCodec unsupport %s.", name);
    return std::nullopt;
}

int StreamFiles::start(const Tap& tap, int sourceId, const Recording& recording, const char* operation) {
    const RecordingOptions::Quality& quality = _options.quality();
    const bool mp4 = recording.type == H264InMp4;
    auto video = FileRecGetCodec(recording.type);
    if (failed(Zos_Result(video.has_value()), "get video record codec", operation))
        return ZOS_FAILED;
    const auto audio = _voice.recordingCodec(mp4 ? AacFileType : quality.audioType);
    const auto audioSource = static_cast<qivmme::RecordedAudio>(recording.audioSource < 4 ? recording.audioSource : 0);
    if (audioSource != qivmme::RecordedAudio::None) {
        if (failed(Zos_Result(audio.has_value()), "get audio record codec", operation))
            return ZOS_FAILED;
        _voice.AudioSyncEnable(true);
    }

    video->width = static_cast<int>(recording.width);
    video->height = static_cast<int>(recording.height);
    video->startBitrate = video->maxBitrate = _options.bitRateFor(recording.width, recording.height);
    video->maxFrameRate = static_cast<int>(quality.frameRate);
    video->recordingFlag = !quality.flag;

    const Vie& vie = _stream.vie;
    if (_options.filter() && failed((vie.image.*tap.registerFilter)(sourceId, *this), "register callback", operation))
        return ZOS_FAILED;
    const qivmme::RecordingSettings settings{recording.path,
                                             mp4 ? qivmme::VideoFileFormat::Mp4 : qivmme::VideoFileFormat::Avi, *video,
                                             audioSource, audio.value_or(qivmme::AudioCodec{})};
    if (vie.unless(qivmme::ViEAlreadyRecording, (vie.file.*tap.start)(sourceId, settings)) != 0)
        return refuse("start recording.", operation);
    mvdLog.debug("%s start recording.", operation);
    return ZOS_OK;
}

void StreamFiles::transform(std::span<uint8_t> i420, int width, int height) {
    if (const auto filter = _options.filter())
        (*filter)(_stream.id, i420, width, height);
}

int StreamFiles::FileRecSendStart(const Recording& recording) {
    return start({&ViEImageProcess::RegisterOutgoingRecordEffectFilter, &ViEFile::StartRecordOutgoingVideo},
                 _stream.channel, recording);
}

int StreamFiles::FileRecSendStop() {
    _stream.vie.file.StopRecordOutgoingVideo(_stream.channel);
    _stream.vie.image.DeregisterOutgoingRecordEffectFilter(_stream.channel);
    return ZOS_OK;
}

int StreamFiles::FileRecRecvStart(const Recording& recording) {
    return start({&ViEImageProcess::RegisterIncomingRecordEffectFilter, &ViEFile::StartRecordIncomingVideo},
                 _stream.channel, recording);
}

int StreamFiles::FileRecRecvStop() {
    _stream.vie.file.StopRecordIncomingVideo(_stream.channel);
    _stream.vie.image.DeregisterIncomingRecordEffectFilter(_stream.channel);
    return ZOS_OK;
}

bool StreamFiles::lacksCapture(const char* operation) const {
    if (_sources.captureId() == NoCapture)
        mvdLog.error("%s stream<%d> has no capture source", operation, _stream.id);
    return _sources.captureId() == NoCapture;
}

int StreamFiles::FileRecCaptStart(const Recording& recording) {
    if (lacksCapture())
        return ZOS_FAILED;
    if (_recordedCapture != _sources.captureId())
        endCaptureRecording();
    _recordedCapture = _sources.captureId();
    return start({&ViEImageProcess::RegisterCapturingRecordEffectFilter, &ViEFile::StartRecordCapturingVideo},
                 _recordedCapture, recording);
}

int StreamFiles::FileRecCaptStop() {
    endCaptureRecording();
    return Zos_Result(!lacksCapture());
}

void StreamFiles::endCaptureRecording() {
    if (_recordedCapture == NoCapture)
        return;
    _stream.vie.file.StopRecordCapturingVideo(_recordedCapture);
    _stream.vie.image.DeregisterCapturingRecordEffectFilter(_recordedCapture);
    _recordedCapture = NoCapture;
}

int StreamFiles::FileRecRtpStart(const std::string& path, qivmme::RtpDirection direction) const {
    return checked(_stream.vie.rtp.StartRTPDump(_stream.channel, path, direction), "Failed to dump rtp packets");
}

int StreamFiles::FileRecRtpStop(qivmme::RtpDirection direction) const {
    return checked(_stream.vie.rtp.StopRTPDump(_stream.channel, direction), "Failed to stop dump rtp packets");
}

int StreamFiles::FilePlayAsRtpStart(const std::string& path) const {
    return checked(_stream.vie.file.StartPlayingRtpFile(_stream.channel, path), "start play rtp file.");
}

int StreamFiles::FilePlayAsRtpStop() const {
    return checked(_stream.vie.file.StopPlayingRtpFile(_stream.channel), "stop play rtp file.");
}

int StreamFiles::FileSnapshotRender(const std::string& path, qivmme::PictureFileType type) const {
    return checked(_stream.vie.file.GetRenderSnapshot(_stream.channel, path, type), "render snapshot.");
}

int StreamFiles::FileSnapshotCapture(const std::string& path, qivmme::PictureFileType type) const {
    return checked(_stream.vie.file.GetCaptureDeviceSnapshot(_sources.captureId(), path, type), "capture snapshot.");
}

} // namespace rtc::mvd
