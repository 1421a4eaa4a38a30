#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/media/api/VoiceTypes.h"

#include <memory>

namespace qivmme {

enum class VideoFileFormat { Avi = 3, Mp4 = 10 };
/// `Call` is the microphone and the playout, mixed.
enum class RecordedAudio { None = 0, Microphone = 1, Call = 2, Playout = 3 };
enum class PictureFileType { Jpeg = 0, Bmp = 1, I420 = 2 };

struct RecordingSettings {
    std::string path;
    VideoFileFormat format = VideoFileFormat::Mp4;
    VideoCodec video{};
    RecordedAudio audioSource = RecordedAudio::None;
    AudioCodec audio{};
};

struct VideoFileInfo {
    VideoCodec video{};
    AudioCodec audio{};
    int64_t durationMs = 0;
    int64_t frames = 0;
};

struct OpenFilm;

/// Films that are played and recorded, RTP dumps that are played, and still pictures. The id of a played file serves
/// as a `captureId` too.
class ViEFile {
public:
    virtual ~ViEFile() = default;

    /// The film plays at its own pace, under an id from FirstFileId to LastFileId. Fails without a film, which is what
    /// `OpenFilm::open` gives for a file that can't be played.
    virtual int StartPlayFile(std::unique_ptr<OpenFilm> film, int& fileId, bool loop) = 0;
    /// The same for one that is only watched.
    virtual int StartPlayFileLocally(std::unique_ptr<OpenFilm> film, int& fileId, bool loop, bool withSound,
                                     bool paused) = 0;
    virtual int StopPlayFile(int fileId) = 0;
    virtual int RegisterObserver(int fileId, ViEFileObserver& observer) = 0;
    /// Steps a paused file on by so many frames.
    virtual int Proceed(int fileId, int frames) = 0;
    virtual int SetPlayStatus(int fileId, bool playing) = 0;
    virtual int SetPlaySpeed(int fileId, double speed) = 0;
    virtual int SeekAvi(int fileId, int64_t positionMs) = 0;

    virtual int StartPlayAudioLocally(int fileId, int voiceChannel, float volume) = 0;
    virtual int StartPlayFileAsMicrophone(int fileId, int voiceChannel, bool mixWithMicrophone, float volume) = 0;
    virtual int StopPlayFileAsMicrophone(int fileId, int voiceChannel) = 0;
    /// The file's pictures take the place of the channel's capture.
    virtual int SendFileOnChannel(int fileId, int channel) = 0;
    virtual int StopSendFileOnChannel(int channel) = 0;

    /// A companion file (".vie" for MP4, ".index" for AVI) exists until the recording is closed properly.
    virtual int StartRecordOutgoingVideo(int channel, const RecordingSettings& settings) = 0;
    virtual int StopRecordOutgoingVideo(int channel) = 0;
    virtual int StartRecordIncomingVideo(int channel, const RecordingSettings& settings) = 0;
    virtual int StopRecordIncomingVideo(int channel) = 0;
    virtual int StartRecordCapturingVideo(int captureId, const RecordingSettings& settings) = 0;
    virtual int StopRecordCapturingVideo(int captureId) = 0;
    virtual int GetFileInfo(const std::string& path, VideoFileFormat format, VideoFileInfo& info) = 0;
    /// Repairs a recording that was not closed, and removes its companion.
    virtual int RecoverFile(const std::string& path, VideoFileFormat format) = 0;

    /// The channel receives the packets of a dump, at the pace at which they were recorded.
    virtual int StartPlayingRtpFile(int channel, const std::string& path) = 0;
    virtual int StopPlayingRtpFile(int channel) = 0;

    /// These write the last picture.
    virtual int GetRenderSnapshot(int channel, const std::string& path, PictureFileType type) = 0;
    virtual int GetCaptureDeviceSnapshot(int captureId, const std::string& path, PictureFileType type) = 0;
    /// The size is that of an I420 source, whose file doesn't tell it.
    virtual int ConvertImage(const std::string& source, PictureFileType sourceType, const std::string& target,
                             PictureFileType targetType, int width, int height) = 0;
};

} // namespace qivmme
