#include "rtc/media/video/front/Fronts.h"

#include "rtc/media/video/picture/PictureFile.h"

namespace qivmme {
namespace {

ViEError writeStill(const I420Frame& frame, const std::string& path, PictureFileType type) {
    return frame ? unless(writePicture(frame.upright(), path, type), ViEInvalidFile) : ViENoPicture;
}

class FileFront final : public ViEFile {
public:
    explicit FileFront(EngineState& state) : _state(state) {}

    int StartPlayFile(const std::string&, int&, bool, VideoFileFormat) override { return noFilms(); }
    int StartPlayFileLocally(const std::string&, int&, bool, bool, bool, VideoFileFormat) override { return noFilms(); }
    int StopPlayFile(int) override { return 0; }
    int RegisterObserver(int, ViEFileObserver&) override { return noFilms(); }
    int Proceed(int, int) override { return noFilms(); }
    int SetPlayStatus(int, bool) override { return noFilms(); }
    int SetPlaySpeed(int, double) override { return noFilms(); }
    int SeekAvi(int, int64_t) override { return noFilms(); }
    int StartPlayAudioLocally(int, int, float) override { return noFilms(); }
    int StartPlayFileAsMicrophone(int, int, bool, float) override { return noFilms(); }
    int StopPlayFileAsMicrophone(int, int) override { return 0; }
    int SendFileOnChannel(int, int) override { return noFilms(); }
    int StopSendFileOnChannel(int) override { return 0; }
    int StartRecordOutgoingVideo(int, const RecordingSettings&) override { return noFilms(); }
    int StopRecordOutgoingVideo(int) override { return 0; }
    int StartRecordIncomingVideo(int, const RecordingSettings&) override { return noFilms(); }
    int StopRecordIncomingVideo(int) override { return 0; }
    int StartRecordCapturingVideo(int, const RecordingSettings&) override { return noFilms(); }
    int StopRecordCapturingVideo(int) override { return 0; }
    int GetFileInfo(const std::string&, VideoFileFormat, VideoFileInfo&) override { return noFilms(); }
    int RecoverFile(const std::string&, VideoFileFormat) override { return noFilms(); }

    int StartPlayingRtpFile(int id, const std::string& path) override {
        return _state.onChannel(id, [&](Channel& channel) {
            auto dump = rtp::RtpDumpReader::open(path);
            if (!dump)
                return ViEInvalidFile;
            channel.receiver().playDump(std::move(dump));
            return ViENoError;
        });
    }

    int StopPlayingRtpFile(int id) override {
        return _state.onChannel(id, [](Channel& channel) { channel.receiver().playDump(std::nullopt); });
    }

    int GetRenderSnapshot(int id, const std::string& path, PictureFileType type) override {
        return _state.onChannel(
            id, [&](Channel& channel) { return writeStill(channel.receiver().pictures().last(), path, type); });
    }

    int GetCaptureDeviceSnapshot(int id, const std::string& path, PictureFileType type) override {
        return _state.onCapture(id,
                                [&](Capture& capture) { return writeStill(capture.pictures().last(), path, type); });
    }

    int ConvertImage(const std::string& source, PictureFileType sourceType, const std::string& target,
                     PictureFileType targetType, int width, int height) override {
        return _state.result(writeStill(readPicture(source, sourceType, width, height), target, targetType));
    }

private:
    /// Films can be neither played nor recorded.
    int noFilms() { return _state.result(ViEInvalidFile); }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViEFile> makeFileFront(EngineState& state) {
    return std::make_unique<FileFront>(state);
}

} // namespace qivmme
