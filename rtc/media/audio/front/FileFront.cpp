#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/files/SoundFiles.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/media/audio/front/Recordings.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class FileFront final : public VoEFile {
public:
    explicit FileFront(Engine& engine) : _engine(engine) {}

    int StartPlayingFileLocally(int id, const std::string& path, bool loop, SoundFileFormat format, float scale,
                                int startMs, int stopMs) override {
        if (id == AllChannels)
            return _engine.answer(InvalidChannel);
        return play(id, &SoundStages::output, path, format, {loop, scale, startMs, stopMs}, true);
    }
    int StopPlayingFileLocally(int id) override {
        return _engine.withChannel(id, [](VoiceChannel& channel) { channel.stages().output().playFile({}); });
    }

    int IsPlayingFileLocally(int id) override {
        int playing = -1;
        _engine.withChannel(id, [&](VoiceChannel& channel) { playing = channel.stages().output().playsFile(); });
        return playing;
    }

    int RegisterObserver(int id, VoEFileObserver& observer) override {
        _engine.withLink(id, [&](ChannelLink& link) { link.setFileObserver(&observer); });
        return _engine.withChannel(id, [](VoiceChannel& channel) { channel.observeFile(); });
    }

    int StartPlayingFileAsMicrophone(int id, const std::string& path, bool loop, bool mixWithMicrophone,
                                     SoundFileFormat format, float scale) override {
        return play(id, &SoundStages::input, path, format, {loop, scale}, mixWithMicrophone);
    }
    int StopPlayingFileAsMicrophone(int id) override {
        return _engine.withStages(id, [](SoundStages& stages) { stages.input().playFile({}); });
    }

    int StartRecordingPlayout(int id, const std::string& path, const std::optional<AudioCodec>& codec) override {
        return record(id, TapPoint::Playout, path, codec);
    }
    int StopRecordingPlayout(int id) override { return replaceRecording(id, TapPoint::Playout, nullptr); }

    int IsRecordingPlayout(int id) override {
        int recording = -1;
        _engine.withStages(id, [&](SoundStages& stages) { recording = stages.taps(TapPoint::Playout).isRecording(); });
        return recording;
    }

    int StartRecordingCall(int id, const std::string& path, const std::optional<AudioCodec>& codec) override {
        return record(id, TapPoint::Call, path, codec);
    }
    int StopRecordingCall(int id) override { return replaceRecording(id, TapPoint::Call, nullptr); }

    int StartRecordingMicrophone(const std::string& path, const std::optional<AudioCodec>& codec) override {
        return record(AllChannels, TapPoint::Microphone, path, codec);
    }
    int StartRecordingMicrophone(RecordingSink& sink) override {
        return replaceRecording(AllChannels, TapPoint::Microphone, recordTo(sink));
    }
    int StopRecordingMicrophone() override { return replaceRecording(AllChannels, TapPoint::Microphone, nullptr); }

    int StartPlayingRtpFile(int id, const std::string& path) override {
        std::optional<rtp::RtpDumpReader> reader = rtp::RtpDumpReader::open(path);
        if (!reader)
            return _engine.answer(BadFile);
        rtp::RtpDumpPlayer player(std::move(*reader), rtc::monotonicMs());
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.playDump(std::move(player)); });
    }
    int StopPlayingRtpFile(int id) override {
        return _engine.withChannel(id, [](VoiceChannel& channel) { channel.playDump({}); });
    }

    int ConvertCompressedToWAV(const std::string& from, const std::string& to) override {
        return convert(from, SoundFileFormat::Compressed, to, wavCodec());
    }
    int ConvertCompressedToPCM(const std::string& from, const std::string& to) override {
        return convert(from, SoundFileFormat::Compressed, to, {});
    }
    int ConvertWAVToPCM(const std::string& from, const std::string& to) override {
        return convert(from, SoundFileFormat::Wav, to, {});
    }
    int ConvertPCMToWAV(const std::string& from, const std::string& to) override {
        return convert(from, SoundFileFormat::Pcm16kHz, to, wavCodec());
    }
    int ConvertWAVToCompressed(const std::string& from, const std::string& to, const AudioCodec& codec) override {
        return convert(from, SoundFileFormat::Wav, to, codec);
    }
    int ConvertPCMToCompressed(const std::string& from, const std::string& to, const AudioCodec& codec) override {
        return convert(from, SoundFileFormat::Pcm16kHz, to, codec);
    }

private:
    static AudioCodec wavCodec() { return {"L16", -1, SampleRate, FrameSamples, 1, 0}; }

    int play(int id, SoundStage& (SoundStages::*stage)(), const std::string& path, SoundFileFormat format,
             FilePlayer::Options options, bool mixes) {
        if (!isVolumeScale(options.scale) || options.startMs < 0 ||
            (options.stopMs != 0 && options.stopMs <= options.startMs))
            return _engine.answer(InvalidArgument);
        auto player = FilePlayer::open([path, format] { return readSound(openInput(path), format); }, options);
        if (!player)
            return _engine.answer(BadFile);
        return _engine.withStages(id,
                                  [&](SoundStages& stages) { (stages.*stage)().playFile(std::move(player), mixes); });
    }

    int record(int id, TapPoint point, const std::string& path, const std::optional<AudioCodec>& codec) {
        if (!canRecordWith(codec))
            return _engine.answer(InvalidCodec);
        // The recording before ends first, since it may be writing the same file.
        if (replaceRecording(id, point, nullptr) != 0)
            return -1;
        std::unique_ptr<SoundWriter> file = writeSound(openOutput(path), codec);
        return file ? replaceRecording(id, point, recordTo(std::move(file))) : _engine.answer(BadFile);
    }

    int replaceRecording(int id, TapPoint point, std::unique_ptr<Tap> recording) {
        return _engine.withStages(
            id, [&](SoundStages& stages) { recording = stages.taps(point).replaceRecording(std::move(recording)); });
    }

    int convert(const std::string& from, SoundFileFormat format, const std::string& to,
                const std::optional<AudioCodec>& codec) {
        if (!canRecordWith(codec))
            return _engine.answer(InvalidCodec);
        return _engine.answer(unless(convertSoundFile(from, format, to, codec), BadFile));
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEFile> makeFile(Engine& engine) {
    return std::make_unique<FileFront>(engine);
}

} // namespace qivmme::audio
