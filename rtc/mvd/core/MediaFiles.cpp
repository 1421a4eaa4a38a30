#include "rtc/mvd/core/MediaFiles.h"

#include "rtc/media/files/OpenFilm.h"
#include "rtc/mvd/stream/MvdStream.h"

#include <filesystem>

namespace rtc::mvd {
namespace {

using qivmme::VideoFileFormat;

constexpr int NoFile = -1;

VideoFileFormat formatOf(std::string_view path) {
    return path.find(".mp4") == std::string_view::npos ? VideoFileFormat::Avi : VideoFileFormat::Mp4;
}

bool isFile(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_regular_file(path, error);
}

bool isMissing(const std::string& path, const char* operation = __builtin_FUNCTION()) {
    if (isFile(path))
        return false;
    mvdLog.error("%s file<%s> is not existed.", operation, path.c_str());
    return true;
}

bool failedToOpen(int result, const std::string& path, const char* operation = __builtin_FUNCTION()) {
    if (result != 0)
        mvdLog.warn("%s open failed %s, ret %d.", operation, path.c_str(), result);
    return result != 0;
}

} // namespace

int MediaFiles::FilePlayAsCamera(const std::string& path, std::unique_ptr<qivmme::OpenFilm> film, uint32_t voiceStream,
                                 bool loop) {
    if (isMissing(path))
        return ZOS_FAILED;
    // A second copy under the same name could be neither attached nor told from the first.
    FilePlayStop(path);
    if (_captures.isFull())
        return refuse("capture table is full.");

    _voice.AudioSyncEnable(true);
    int fileId = NoFile;
    if (failedToOpen(_vie.file.StartPlayFile(std::move(film), fileId, loop), path))
        return ZOS_FAILED;
    if (_vie.file.RegisterObserver(fileId, *this) != 0)
        refuse("RegisterObserver failed.");
    if (voiceStream != 0 && voiceStream != UINT32_MAX) {
        const auto voiceChannel = _voice.channelOf(voiceStream);
        if (!voiceChannel || _vie.file.StartPlayAudioLocally(fileId, *voiceChannel, 1) != 0)
            refuse("play audio failed.");
    }
    _captures.addFile(fileId, path);
    return ZOS_OK;
}

int MediaFiles::FilePlayStop(std::string_view path) {
    const int fileId = _captures.idOf(path);
    if (!isFileId(fileId))
        return ZOS_OK;
    _vie.render.RemoveRenderer(fileId);
    for (const auto& stream : _streams.all())
        if (stream->sources().captureId() == fileId)
            stream->CaptureDetach();
    _captures.removeFile(fileId);
    _vie.file.StopPlayFileAsMicrophone(fileId, qivmme::AllChannels);
    _vie.file.StopPlayFile(fileId);
    return ZOS_OK;
}

int MediaFiles::FilePlayLocallyStart(const std::string& path, bool loop, bool withSound, bool paused, int& fileId) {
    if (withSound)
        _voice.AudioSyncEnable(true);
    if (isMissing(path))
        return ZOS_FAILED;
    auto film = qivmme::OpenFilm::open(path);
    if (failedToOpen(_vie.file.StartPlayFileLocally(std::move(film), fileId, loop, withSound, paused), path))
        return ZOS_FAILED;
    _vie.file.RegisterObserver(fileId, *this);
    render(fileId, path);
    return ZOS_OK;
}

int MediaFiles::FilePlayLocallyStop(int fileId) {
    _vie.render.RemoveRenderer(fileId);
    return _vie.file.StopPlayFile(fileId);
}

void MediaFiles::render(int fileId, const std::string& path) const {
    _vie.render.AddRenderer(fileId);
    _vie.render.SetRenderUniqueId(fileId, path);
    _vie.render.StartRender(fileId);
}

void MediaFiles::onFileStarted(int fileId) {
    _task.post([this, fileId] {
        if (const std::string path = _captures.nameOf(fileId); !path.empty())
            render(fileId, path);
    });
}

void MediaFiles::onFileEnded(int fileId) {
    _task.post([this, fileId] {
        if (const auto stream = _streams.byCapture(fileId))
            stream->raise({.id = MVD_EVNT_FILE_ENDED});
    });
}

int MediaFiles::FileCheck(const std::string& path) const {
    qivmme::VideoFileInfo file;
    return _vie.file.GetFileInfo(path, formatOf(path), file);
}

int MediaFiles::FileGetCodecInfo(const std::string& path, FilmInfo& info) const {
    qivmme::VideoFileInfo file;
    if (_vie.file.GetFileInfo(path, formatOf(path), file) != 0)
        return -1;
    info = {{.iFrameRate = static_cast<uint32_t>(file.video.maxFrameRate),
             .iXRes = file.video.width,
             .iYRes = file.video.height},
            file.durationMs,
            file.frames};
    for (const CodecEntry& entry : _codecs.entries())
        if (entry.carrier.name == file.video.name)
            info.codec.pcName = entry.record.pcName;
    return 0;
}

int MediaFiles::FileRecoverDir(const std::string& folder) const {
    std::error_code error;
    // Listed first, since repairing changes the folder.
    std::vector<std::string> paths;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        paths.push_back(entry->path());
    if (failed(error.value(), "dir open failed."))
        return ZOS_FAILED;

    for (const std::string& path : paths) {
        const bool mp4 = path.ends_with(".mp4") && isFile(path + ".vie");
        const bool avi = path.ends_with(".avi") && isFile(path + ".index");
        if (!mp4 && !avi)
            continue;
        const int result = _vie.file.RecoverFile(path, mp4 ? VideoFileFormat::Mp4 : VideoFileFormat::Avi);
        if (failed(result, mp4 ? "RecoverMp4File failed." : "RecoverAviFile failed."))
            return result;
    }
    return ZOS_OK;
}

} // namespace rtc::mvd
