#include "rtc/media/video/front/Fronts.h"

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/files/Recovery.h"
#include "rtc/media/video/film/FilmPlayer.h"
#include "rtc/media/video/film/FilmRecorder.h"
#include "rtc/media/video/picture/PictureFile.h"

namespace qivmme {
namespace {

ViEError writeStill(const I420Frame& frame, const std::string& path, PictureFileType type) {
    return frame ? unless(writePicture(frame.upright(), path, type), ViEInvalidFile) : ViENoPicture;
}

class FileFront final : public ViEFile {
public:
    explicit FileFront(EngineState& state) : _state(state) {
        _state.onEnding = [this](int id) {
            for (const Recorded kind : {Outgoing, Incoming, Capturing})
                _recorders.erase({id, kind});
        };
    }

    ~FileFront() override {
        _state.onEnding = nullptr;
        while (!_films.empty())
            StopPlayFile(_films.begin()->first);
    }

    int StartPlayFile(std::unique_ptr<OpenFilm> film, int& fileId, bool loop) override {
        return _state.call([&] { return play(std::move(film), fileId, {.loop = loop}); });
    }

    int StartPlayFileLocally(std::unique_ptr<OpenFilm> film, int& fileId, bool loop, bool withSound,
                             bool paused) override {
        return _state.call([&] {
            const ViEError error = play(std::move(film), fileId, {loop, paused});
            if (error == ViENoError && withSound)
                openPlayout(_films.at(fileId), AllChannels, 1);
            return error;
        });
    }

    int StopPlayFile(int id) override {
        return _state.call([&] {
            if (_state.playedFiles.erase(id) == 0)
                return;
            _recorders.erase({id, Capturing});
            _state.disconnectInput(id);
            _films.erase(id);
        });
    }

    int RegisterObserver(int id, ViEFileObserver& observer) override {
        return onFilm(id, true, [&](FilmPlayer& player) { player.setObserver(observer); });
    }

    int Proceed(int id, int frames) override {
        return onFilm(
            id, [&](Film& film) { return unless(frames > 0 && film.player.proceed(frames), ViEInvalidArgument); });
    }

    int SetPlayStatus(int id, bool playing) override {
        return onFilm(id, true, [&](FilmPlayer& player) { player.setPlaying(playing); });
    }

    int SetPlaySpeed(int id, double speed) override {
        return onFilm(id, speed >= 1 / MaxSpeed && speed <= MaxSpeed,
                      [&](FilmPlayer& player) { player.setSpeed(speed); });
    }

    int SeekAvi(int id, int64_t positionMs) override {
        return onFilm(id, positionMs >= 0, [&](FilmPlayer& player) { player.seek(positionMs); });
    }

    int StartPlayAudioLocally(int id, int voiceChannel, float volume) override {
        return onFilm(id, [&](Film& film) { return openPlayout(film, voiceChannel, volume); });
    }

    int StartPlayFileAsMicrophone(int id, int voiceChannel, bool mixWithMicrophone, float volume) override {
        return onFilm(id, [&](Film& film) {
            return openFeed(film, FilmPlayer::Microphone, volume, [&](VoEExternalMedia& sound) {
                return sound.OpenMicrophoneFeed(voiceChannel, OpenFilm::SampleRate, mixWithMicrophone);
            });
        });
    }

    int StopPlayFileAsMicrophone(int id, int) override {
        return _state.call([&] {
            if (const auto film = _films.find(id); film != _films.end())
                film->second.player.setFeed(FilmPlayer::Microphone, nullptr, 1);
        });
    }

    int SendFileOnChannel(int fileId, int channelId) override {
        return onFilm(fileId, [&](Film& film) {
            const auto channel = _state.channel(channelId);
            if (channel)
                channel->connectInput(fileId, film.player.pictures());
            return unless(channel != nullptr, ViEInvalidChannel);
        });
    }

    int StopSendFileOnChannel(int id) override {
        return _state.onChannel(id, [&](Channel& channel) {
            if (_films.contains(channel.inputId().value_or(0)))
                channel.disconnectInput();
        });
    }

    int StartRecordOutgoingVideo(int id, const RecordingSettings& settings) override {
        return _state.onChannel(id, [&](Channel& channel) {
            return record({id, Outgoing}, channel.encoder().pictures(), settings);
        });
    }

    int StartRecordIncomingVideo(int id, const RecordingSettings& settings) override {
        return _state.onChannel(id, [&](Channel& channel) {
            return record({id, Incoming}, channel.receiver().pictures(), settings);
        });
    }

    int StartRecordCapturingVideo(int id, const RecordingSettings& settings) override {
        return _state.onSource(id, [&](PictureSource& source) { return record({id, Capturing}, source, settings); });
    }

    int StopRecordOutgoingVideo(int id) override { return stopRecording({id, Outgoing}); }
    int StopRecordIncomingVideo(int id) override { return stopRecording({id, Incoming}); }
    int StopRecordCapturingVideo(int id) override { return stopRecording({id, Capturing}); }

    /// The format is told from the file's content.
    int GetFileInfo(const std::string& path, VideoFileFormat, VideoFileInfo& info) override {
        const FilmPlugin* const plugin = FilmPlugin::get();
        const auto described = plugin ? plugin->describe(path) : std::nullopt;
        info = described.value_or(VideoFileInfo{});
        return _state.result(unless(described.has_value(), ViEInvalidFile));
    }

    int RecoverFile(const std::string& path, VideoFileFormat format) override {
        return _state.call([&] {
            const auto writesIt = [&](const auto& entry) { return entry.second->writes(path); };
            // A recording under way has a companion too, and needs no repair.
            return unless(std::ranges::any_of(_recorders, writesIt) || recoverFilm(path, format), ViEInvalidFile);
        });
    }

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
        return _state.onSource(id, [&](PictureSource& source) { return writeStill(source.last(), path, type); });
    }

    int ConvertImage(const std::string& source, PictureFileType sourceType, const std::string& target,
                     PictureFileType targetType, int width, int height) override {
        return _state.result(writeStill(readPicture(source, sourceType, width, height), target, targetType));
    }

private:
    static constexpr double MaxSpeed = 16;

    struct Film {
        Film(int id, OpenFilm film, FilmPlayer::Options options)
            : player(id, std::move(film), options), renderer(id, player.pictures()) {}

        FilmPlayer player;
        Renderer renderer;
    };

    enum Recorded { Outgoing, Incoming, Capturing };
    /// With the id of the channel, capture or played file.
    using RecordingKey = std::pair<int, Recorded>;

    ViEError play(std::unique_ptr<OpenFilm> opened, int& fileId, FilmPlayer::Options options) {
        if (!opened)
            return ViEInvalidFile;
        if (_films.size() > LastFileId - FirstFileId)
            return ViEInvalidFileId;
        // The ids take turns, so that a late report of one film isn't taken for the next one's.
        do
            _lastFileId = _lastFileId == LastFileId ? FirstFileId : _lastFileId + 1;
        while (_films.contains(_lastFileId));

        fileId = _lastFileId;
        Film& film = _films.try_emplace(fileId, fileId, std::move(*opened), options).first->second;
        _state.playedFiles.emplace(fileId, EngineState::PlayedFile{film.player.pictures(), film.renderer});
        return ViENoError;
    }

    int onFilm(int id, const std::function<ViEError(Film&)>& body) {
        return _state.call([&] {
            const auto film = _films.find(id);
            return film == _films.end() ? ViEInvalidFileId : body(film->second);
        });
    }

    /// For a call that can fail only by its arguments.
    int onFilm(int id, bool argumentsAreValid, const std::function<void(FilmPlayer&)>& body) {
        return onFilm(id, [&](Film& film) {
            if (argumentsAreValid)
                body(film.player);
            return unless(argumentsAreValid, ViEInvalidArgument);
        });
    }

    ViEError openFeed(Film& film, FilmPlayer::Outlet outlet, float volume,
                      const std::function<std::unique_ptr<SoundFeed>(VoEExternalMedia&)>& open) {
        std::unique_ptr<SoundFeed> feed;
        if (!_state.voiceEngine.call([&](VoiceEngine& voice) { feed = open(voice.externalMedia()); }))
            return ViENoVoiceEngine;
        if (!feed)
            return ViEInvalidArgument;
        film.player.setFeed(outlet, std::move(feed), volume);
        return ViENoError;
    }

    ViEError openPlayout(Film& film, int voiceChannel, float volume) {
        return openFeed(film, FilmPlayer::Playout, volume, [&](VoEExternalMedia& sound) {
            return sound.OpenPlayoutFeed(voiceChannel, OpenFilm::SampleRate);
        });
    }

    ViEError record(RecordingKey key, PictureSource& source, const RecordingSettings& settings) {
        if (const auto running = _recorders.find(key); running != _recorders.end())
            return running->second->hasFailed() ? ViEInvalidFile : ViEAlreadyRecording;
        VoEExternalMedia* sound = nullptr;
        _state.voiceEngine.call([&](VoiceEngine& voice) { sound = &voice.externalMedia(); });
        auto recorder = FilmRecorder::start(settings, source, sound);
        if (!recorder)
            return ViEInvalidFile;
        _recorders[key] = std::move(recorder);
        return ViENoError;
    }

    int stopRecording(RecordingKey key) {
        return _state.call([&] { _recorders.erase(key); });
    }

    EngineState& _state;
    std::map<int, Film> _films;
    int _lastFileId = LastFileId;
    std::map<RecordingKey, std::unique_ptr<FilmRecorder>> _recorders;
};

} // namespace

std::unique_ptr<ViEFile> makeFileFront(EngineState& state) {
    return std::make_unique<FileFront>(state);
}

} // namespace qivmme
