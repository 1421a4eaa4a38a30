#pragma once

#include "rtc/mme/common/ModuleTask.h"
#include "rtc/mvd/core/CaptureTable.h"
#include "rtc/mvd/core/CodecCatalog.h"
#include "rtc/mvd/core/StreamTable.h"
#include "rtc/mvd/core/VoiceLink.h"

namespace rtc::mvd {

/// The files that belong to no one stream: films that play as a camera or just to be watched, and recordings to repair.
/// A film's pictures are rendered under its path.
class MediaFiles final : private qivmme::ViEFileObserver {
public:
    struct FilmInfo {
        /// Its name, size and frame rate.
        MvdCdcCfg codec;
        int64_t durationMs = 0;
        int64_t frames = 0;
    };

    MediaFiles(const Vie& vie, ModuleTask task, const StreamTable& streams, CaptureTable& captures,
               const CodecCatalog& codecs, VoiceLink& voice)
        : _vie(vie), _task(std::move(task)), _streams(streams), _captures(captures), _codecs(codecs), _voice(voice) {}

    /// `film` is the opened file.
    int FilePlayAsCamera(const std::string& path, std::unique_ptr<qivmme::OpenFilm> film, uint32_t voiceStream,
                         bool loop);
    int FilePlayStop(std::string_view path);

    int FilePlayLocallyStart(const std::string& path, bool loop, bool withSound, bool paused, int& fileId);
    int FilePlayLocallyStop(int fileId);
    int FilePlayProceed(int fileId, int frames) const { return _vie.file.Proceed(fileId, frames); }
    int FilePlaySetStatus(int fileId, bool playing) const { return _vie.file.SetPlayStatus(fileId, playing); }
    int FilePlaySetSpeed(int fileId, double speed) const { return _vie.file.SetPlaySpeed(fileId, speed); }
    int FilePlaySeek(int fileId, int64_t positionMs) const { return _vie.file.SeekAvi(fileId, positionMs); }

    /// 0 when the engine can read the file.
    int FileCheck(const std::string& path) const;
    /// -1 when it can't.
    int FileGetCodecInfo(const std::string& path, FilmInfo& info) const;
    /// Repairs the folder's recordings that were never closed, up to the first that fails.
    int FileRecoverDir(const std::string& folder) const;
    /// The size is that of a raw source.
    int FileConvertImage(const std::string& source, qivmme::PictureFileType sourceType, const std::string& target,
                         qivmme::PictureFileType targetType, int width, int height) const {
        return _vie.file.ConvertImage(source, sourceType, target, targetType, width, height);
    }

private:
    void onFileStarted(int fileId) override;
    void onFileEnded(int fileId) override;
    void render(int fileId, const std::string& path) const;

    const Vie& _vie;
    const ModuleTask _task;
    const StreamTable& _streams;
    CaptureTable& _captures;
    const CodecCatalog& _codecs;
    VoiceLink& _voice;
};

} // namespace rtc::mvd
