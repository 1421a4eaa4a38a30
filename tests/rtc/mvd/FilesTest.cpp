// Films as camera, and recordings. ffmpeg makes the films and reads the recordings.

#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/devices/audio/TestSound.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/files/OpenFilm.h"
#include "rtc/media/video/film/FilmPlayer.h"
#include "rtc/media/video/film/FilmRecorder.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Module.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/media/video/support/VideoSamples.h"
#include "tests/rtc/mvd/VideoRig.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <atomic>
#include <fstream>
#include <random>

namespace rtc::mvd {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using qivmme::FrameStamp;
using qivmme::I420Frame;
using support::Sound;

constexpr int FilmFrames = 15;

class Files : public Video {
protected:
    Files() {
        openPair();
        chooseH264(sender);
        chooseH264(receiver);
    }

    ~Files() override {
        Mdl_AudioInputStop(MdlAudioVoiceIo);
        Mdl_AudioOutputStop(MdlAudioVoiceIo);
    }

    /// Gives what the command writes. It runs in the test's folder.
    std::string shell(const std::string& command) {
        return support::outputOf("cd '" + runtime.folder.path().string() + "' && " + command);
    }

    /// A second of Fay, every picture with a stamp of its own, and a tone of 700 Hz.
    std::string makeFilm(const std::string& name, const std::string& codecs) {
        std::ofstream raw(runtime.folder / "film.yuv");
        const qivmme::Portrait portrait("Fay", 320, 180);
        for (int frame = 0; frame < FilmFrames; ++frame) {
            raw << asText(portrait.frameAt(frame / 15.0).bytes());
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        raw.close();
        shell("ffmpeg -v error -y -f rawvideo -s 320x180 -r 15 -i film.yuv -f lavfi -i sine=700:d=1:r=44100 -ac 2 " +
              codecs + " " + name);
        return runtime.folder / name;
    }

    std::string probe(const std::string& name, const std::string& entries) {
        return shell("ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=" + entries + " " + name);
    }

    /// How many different pictures of that person, up to FilmFrames, ffmpeg finds in a recording without faults.
    size_t picturesIn(const std::string& name, std::string_view person, int width, int height) {
        const std::string raw = shell("ffmpeg -v error -xerror -i " + name + " -vsync 0 -f rawvideo -");
        const size_t size = width * height * 3 / 2;
        std::set<uint32_t> times;
        for (size_t at = 0; at < raw.size() && times.size() < FilmFrames; at += size)
            for (const auto& stamp :
                 FrameStamp::findAll(I420Frame::copyOf(asBytes(raw).subspan(at, size), width, height)))
                if (stamp.isOf(person))
                    times.insert(stamp.timeMs);
        EXPECT_EQ(std::stoul(probe("-select_streams v " + name, "nb_read_frames")), raw.size() / size);
        return times.size();
    }

    /// The largest share that the tone of 700 Hz has in any tenth of a second of a recording.
    double bestShareOfTone(const std::string& name) {
        shell("ffmpeg -v error -y -i " + name + " sound.wav");
        const Sound recorded = support::readWav(runtime.folder / "sound.wav");
        double best = 0;
        for (size_t at = 0; at + 1600 <= recorded.size(); at += 1600)
            best = std::max(best, support::shareAt(std::span(recorded).subspan(at, 1600), 700));
        return best;
    }

    int onFiles(const std::function<int(MediaFiles&)>& operation) {
        return enter().run([&](MvdwEngine& engine) { return operation(engine.files()); }).result();
    }

    /// Waits until the speaker has played a quarter of a second of the film's tone.
    [[nodiscard]] bool hearsTone() {
        return runtime.runUntil([this] {
            const std::lock_guard lock(_soundMutex);
            if (_played.size() < 4000)
                return false;
            const Sound latest = std::exchange(_played, {});
            return support::levelDb(latest) > -40 && support::shareAt(latest, 700) > 0.5;
        });
    }

    qivmme::TestSound::Speaker speaker() {
        return [this](std::span<const int16_t> samples) {
            const std::lock_guard lock(_soundMutex);
            _played.insert(_played.end(), samples.begin(), samples.end());
        };
    }

private:
    std::mutex _soundMutex;
    Sound _played;
};

TEST_F(Files, AFilmIsTheCameraUntilItEnds) {
    startPair();
    for (const auto& [name, codecs] : {std::pair{"a.mp4", "-c:v libx264"}, {"b.avi", "-c:v mjpeg -q:v 3"}}) {
        const std::string film = makeFilm(name, codecs);
        const Viewer preview(film);
        ASSERT_OK(Mvd_FilePlayAsCamera(film, 0, true) | Mvd_CaptureAttach(sender, film));
        screen.forget();
        EXPECT_TRUE(runtime.runUntil([&] { return preview.pictures() > FilmFrames && screen.picturesOf("Fay") > 5; }));
        EXPECT_EQ(row(sender, 29), "File");

        ASSERT_OK(Mvd_FilePlayAsCamera(film, 0, false) | Mvd_CaptureAttach(sender, film));
        EXPECT_TRUE(awaitEvent(MVD_EVNT_FILE_ENDED, sender));
        ASSERT_OK(Mvd_FilePlayStop(film));
        EXPECT_EQ(row(sender, 29), "N/A");
    }
    ASSERT_OK(Mvd_CaptureAttach(sender, "Ann"));
    EXPECT_TRUE(sees("Ann"));
}

TEST_F(Files, AFilmOfAnyPixelFormatShowsTheSamePicture) {
    const std::pair<const char*, const char*> films[] = {
        {"phone.mp4", "-c:v libx265 -pix_fmt yuv420p10le -x265-params log-level=none"},
        {"camera.mp4", "-c:v libx264 -pix_fmt yuv422p10le"},
        {"full-range.mp4", "-c:v libx264 -pix_fmt yuvj420p"},
        {"hd.mp4", "-c:v libx264 -vf scale=out_color_matrix=bt709 -colorspace bt709"},
        {"studio.mov", "-c:v prores_ks -pix_fmt yuva444p10le"},
        {"tape.avi", "-c:v dvvideo -s 720x576 -aspect 16:9"},
        {"raw.avi", "-c:v rawvideo -pix_fmt bgr24"},
        {"screen.avi", "-c:v png"},
    };
    for (const auto& [name, codecs] : films) {
        const auto film = qivmme::OpenFilm::open(makeFilm(name, codecs));
        ASSERT_TRUE(film) << name;
        const qivmme::FilmPicture& picture = *film->firstPicture;
        const std::string raw = support::readFile(runtime.folder / "film.yuv");
        EXPECT_NEAR(1.0 * picture.width / picture.height, 16.0 / 9, 0.01) << name;
        EXPECT_GT(support::psnr(I420Frame::copyOf(picture.i420, picture.width, picture.height).scaled(320, 180),
                                I420Frame::copyOf(asBytes(raw).first(320 * 180 * 3 / 2), 320, 180)),
                  32)
            << name;
    }
}

TEST_F(Files, AFilmIsOpenedWithoutTheLockForWhichReceivedPacketsWait) {
    const std::string film = makeFilm("a.mp4", "-c:v libx264");
    const auto isOpen = [&film] {
        std::error_code error;
        return std::ranges::any_of(fs::directory_iterator("/proc/self/fd"), [&](const fs::directory_entry& each) {
            return fs::read_symlink(each, error) == film;
        });
    };
    std::jthread caller;
    const auto lookWhileLocked = [&](MvdwEngine&) {
        caller = std::jthread([&film] { EXPECT_OK(Mvd_FilePlayAsCamera(film, 0, true)); });
        return Zos_Result(support::eventually(isOpen));
    };
    EXPECT_OK(enter().run(lookWhileLocked).result());
}

TEST_F(Files, AFilmsSoundGoesIntoTheSentAudioAndFromThePlayoutIntoARecording) {
    const qivmme::TestSound devices({}, speaker());
    ASSERT_OK(Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false) | Mdl_AudioOutputStart(MdlAudioVoiceIo, 0, 0));
    ASSERT_OK(Mvc_DspSetAecEnable(false) | Mvc_DspSetAnrEnable(false));
    MVC_STREAM_ID talker = 0;
    MVC_STREAM_ID listener = 0;
    ASSERT_OK(Mvc_OpenE(sendNowhere, false, listener));
    const auto toListener = [this, listener](MVC_STREAM_ID, ByteSpan packet, bool) {
        runtime.loop().post(
            [listener, bytes = Bytes(packet.begin(), packet.end())] { Mvc_TptRecvData(listener, bytes); });
        return ZOS_OK;
    };
    ASSERT_OK(Mvc_OpenE(toListener, false, talker));
    ASSERT_OK(Mvc_SetRecv(listener, true) | Mvc_SetPlay(listener, true) | Mvc_SetSend(talker, true) |
              Mvc_SetRec(talker, true));

    const std::string film = makeFilm("a.mp4", "-c:v libx264");
    ASSERT_OK(Mvd_FilePlayAsCamera(film, 0, true) | Mvd_CaptureAttach(sender, film));
    startPair();
    ASSERT_TRUE(hearsTone());

    for (int again = 0; again < 2; ++again)
        ASSERT_OK(Mvd_FileRecSendStart(sender, runtime.folder / "both.mp4", 15, 320, 180, 3));
    ASSERT_TRUE(hearsTone() && hearsTone() && hearsTone() && sees("Fay", 10));
    ASSERT_OK(Mvd_FileRecSendStop(sender));
    EXPECT_EQ(probe("both.mp4", "codec_name"), "h264\naac\n");
    EXPECT_GE(picturesIn("both.mp4", "Fay", 320, 180), 4u);
    EXPECT_GT(bestShareOfTone("both.mp4"), 0.8);
}

TEST_F(Files, ARoomsRecordingHoldsItsOwnMicrophoneToo) {
    const Sound tone = support::tone(700, 0.01);
    std::atomic<int> blocks = 0;
    const qivmme::TestSound devices(
        [&](std::span<int16_t> block) {
            std::ranges::copy(tone, block.begin());
            ++blocks;
        },
        {});
    ASSERT_OK(Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false));
    ASSERT_OK(Mvc_DspSetAecEnable(false) | Mvc_DspSetAnrEnable(false));
    startPair();
    ASSERT_OK(Mvd_FileRecSendStart(sender, runtime.folder / "room.mp4", 15, 320, 180, 2));
    blocks = 0;
    ASSERT_TRUE(runtime.runUntil([&] { return blocks > 50; }));
    ASSERT_OK(Mvd_FileRecSendStop(sender));
    EXPECT_GT(bestShareOfTone("room.mp4"), 0.8);
}

TEST_F(Files, AFilmThatIsTheCameraIsRecordedAndPhotographedLikeOne) {
    const std::string film = makeFilm("a.mp4", "-c:v libx264");
    ASSERT_OK(Mvd_FilePlayAsCamera(film, 0, true) | Mvd_CaptureAttach(sender, film));
    startPair();
    const auto onStreamFiles = [&](const std::function<int(StreamFiles&)>& operation) {
        return callStream(sender, [&](MvdStream& stream) { return operation(stream.files()); }).result();
    };
    ASSERT_OK(onStreamFiles([&](StreamFiles& files) {
        return files.FileRecCaptStart({runtime.folder / "copy.avi", 11, 320, 180, 0});
    }));
    ASSERT_TRUE(sees("Fay", 10));
    ASSERT_OK(onStreamFiles([&](StreamFiles& files) {
        return files.FileSnapshotCapture(runtime.folder / "still.jpg", qivmme::PictureFileType::Jpeg);
    }));
    ASSERT_OK(Mvd_FilePlayStop(film));

    EXPECT_FALSE(fs::exists(runtime.folder / "copy.avi.index")) << "the recording ends with its film";
    EXPECT_GE(picturesIn("copy.avi", "Fay", 320, 180), 3u);
    EXPECT_EQ(picturesIn("still.jpg", "Fay", 320, 180), 1u);
}

/// The sound of a test, in place of the voice engine's.
struct GivenSound final : qivmme::VoEExternalMedia {
    std::unique_ptr<qivmme::SoundFeed> OpenPlayoutFeed(int, int) override { return nullptr; }
    std::unique_ptr<qivmme::SoundFeed> OpenMicrophoneFeed(int, int, bool) override { return nullptr; }
    std::unique_ptr<qivmme::SoundTap> OpenTap(int, qivmme::TapPoint, int, Listener listener) override {
        listen = std::move(listener);
        return std::make_unique<qivmme::SoundTap>();
    }

    Listener listen;
};

/// The same piece ten times a second, for an hour.
template <class Piece>
struct EvenTrack final : qivmme::FilmTrack<Piece> {
    explicit EvenTrack(Piece each) : piece(std::move(each)) {}
    std::optional<Piece> next() override {
        piece.timeMs += 100;
        return piece.timeMs < 3'600'000 ? std::optional(piece) : std::nullopt;
    }
    void seek(int64_t timeMs) override { piece.timeMs = timeMs - 100; }

    Piece piece;
};

TEST(FilmPlayer, AFilmKeepsItsSoundThroughASleepOfTheMachine) {
    rtc::DrivenClock clock;
    struct Speaker final : qivmme::SoundFeed {
        explicit Speaker(std::atomic<int>& count) : blocks(count) {}
        void write(std::span<const int16_t>) override { ++blocks; }
        std::atomic<int>& blocks;
    };
    std::atomic<int> played = 0, shown = 0;
    const qivmme::FilmPicture picture{.width = 16, .height = 16, .i420 = rtc::Bytes(16 * 16 * 3 / 2)};
    const qivmme::FilmSound sound{.samples = Sound(1600)};
    qivmme::FilmPlayer player(1,
                              {std::make_unique<EvenTrack<qivmme::FilmPicture>>(picture), picture,
                               std::make_unique<EvenTrack<qivmme::FilmSound>>(sound), sound},
                              {});
    player.setFeed(qivmme::FilmPlayer::Playout, std::make_unique<Speaker>(played), 1);
    const auto viewer = player.pictures().subscribe({[&](const qivmme::Picture&) { ++shown; }});
    ASSERT_TRUE(support::eventually([&] { return shown >= 3; }, [&] { clock.advance(std::chrono::hours(8)); }));
    EXPECT_LE(played, 10) << "the rest belongs to later pictures";
}

/// Five pictures a second of 64x48, without sound.
qivmme::RecordingSettings smallRecording(const std::string& path) {
    qivmme::RecordingSettings settings{.path = path};
    settings.video.type = qivmme::VideoCodecType::H264;
    settings.video.width = 64;
    settings.video.height = 48;
    settings.video.maxFrameRate = 5;
    settings.video.startBitrate = 50;
    return settings;
}

/// So much detail that the H.264 library has no room for it in a small picture.
struct Noise final : qivmme::ViEEffectFilter {
    void transform(std::span<uint8_t> i420, int, int) override { std::ranges::generate(i420, std::ref(random)); }
    std::mt19937 random;
};

TEST(FilmRecorder, APictureThatTheEncoderRefusesIsLeftOut) {
    rtc::DrivenClock clock;
    const support::TempDir folder;
    const std::string path = folder / "noise.mp4";
    qivmme::PictureSource camera;
    auto recorder = qivmme::FilmRecorder::start(smallRecording(path), camera, nullptr);
    ASSERT_TRUE(recorder);

    const I420Frame calm = I420Frame::black(64, 48);
    rtc::Bytes random(calm.bytes().size());
    Noise().transform(random, 64, 48);
    const I420Frame noise = I420Frame::copyOf(random, 64, 48);
    for (const I420Frame& picture : {noise, calm, calm, noise, calm, calm}) {
        clock.advance(std::chrono::milliseconds(200));
        camera.deliver({picture});
    }
    recorder.reset();
    EXPECT_EQ(
        support::outputOf("ffprobe -v error -count_frames -show_entries stream=nb_read_frames -of csv=p=0 " + path),
        "4\n");
}

qivmme::RecordingSettings smallRecordingWithSound(const std::string& path) {
    qivmme::RecordingSettings settings = smallRecording(path);
    settings.audioSource = qivmme::RecordedAudio::Call;
    settings.audio.name = "AAC";
    settings.audio.sampleRate = 16'000;
    settings.audio.bitRate = 32'000;
    return settings;
}

TEST(FilmRecorder, FailsOnceTheEncoderHasRefusedEveryPictureForSeconds) {
    rtc::DrivenClock clock;
    const support::TempDir folder;
    qivmme::PictureSource camera;
    Noise noise;
    camera.recordFilter.set(&noise);
    GivenSound sound;
    const auto recorder = qivmme::FilmRecorder::start(smallRecordingWithSound(folder / "noise.mp4"), camera, &sound);
    ASSERT_TRUE(recorder);
    EXPECT_TRUE(support::eventually([&] { return recorder->hasFailed(); },
                                    [&] {
                                        clock.advance(std::chrono::milliseconds(100));
                                        sound.listen(Sound(1600));
                                        camera.deliver({I420Frame::black(64, 48)});
                                    }));
}

TEST(FilmRecorder, PictureAndSoundStayTogetherThroughASleepAndAHoleInTheSound) {
    using namespace std::chrono_literals;
    DrivenClock clock;
    const support::TempDir folder;
    const std::string path = folder / "long.mp4";
    qivmme::PictureSource camera;
    GivenSound sound;
    auto recorder = qivmme::FilmRecorder::start(smallRecordingWithSound(path), camera, &sound);
    ASSERT_TRUE(recorder);

    const auto record = [&](std::chrono::seconds span, bool withSound) {
        for (int block = 0; block < span / 10ms; ++block) {
            clock.advance(10ms);
            if (withSound)
                sound.listen(Sound(160));
            if (block % 20 == 0)
                camera.deliver({I420Frame::black(64, 48)});
        }
    };
    record(3s, true);
    clock.advance(10min);
    record(2s, false);
    record(25s, true);
    recorder.reset();

    const auto endOf = [&](const std::string& stream) {
        return std::stod(support::outputOf("ffprobe -v error -select_streams " + stream +
                                           " -show_entries packet=pts_time -of csv=p=0 " + path + " | tail -n 1"));
    };
    EXPECT_NEAR(endOf("a"), 28, 0.2);
    EXPECT_NEAR(endOf("v"), 28, 0.6);
}

TEST_F(Files, EveryKindOfRecordingHoldsThePictures) {
    using Start = int (StreamFiles::*)(const StreamFiles::Recording&);
    struct Case {
        const char* name;
        MVD_STREAM_ID stream;
        Start start;
        uint32_t type;
        uint32_t audioSource;
        const char* streams;
    };
    const Case cases[] = {
        {"sent.mp4", sender, &StreamFiles::FileRecSendStart, 15, 0, "h264,320,240\n"},
        {"received.avi", receiver, &StreamFiles::FileRecRecvStart, 14, 2, "h264,320,240\npcm_s16le\n"},
        {"captured.avi", sender, &StreamFiles::FileRecCaptStart, 11, 0, "rawvideo,320,240\n"},
    };
    startPair();
    for (const Case& each : cases) {
        const StreamFiles::Recording recording{runtime.folder / each.name, each.type, 320, 240, each.audioSource};
        ASSERT_OK(callStream(each.stream, [&](MvdStream& stream) {
                      return (stream.files().*each.start)(recording);
                  }).result());
    }
    EXPECT_TRUE(fs::exists(runtime.folder / "sent.mp4.vie"));
    ASSERT_TRUE(sees("Ann", 20));
    ASSERT_OK(Mvd_Close(sender) | Mvd_Close(receiver));

    EXPECT_FALSE(fs::exists(runtime.folder / "sent.mp4.vie") || fs::exists(runtime.folder / "captured.avi.index"));
    for (const Case& each : cases) {
        EXPECT_EQ(probe(each.name, "codec_name,width,height"), each.streams);
        EXPECT_GE(picturesIn(each.name, "Ann", 320, 240), 5u) << each.name;
    }
}

TEST_F(Files, ARecordingThatWasNeverClosedCanBeReadAndRepaired) {
    startPair();
    const std::string lost = runtime.folder / "lost";
    for (const auto& [name, type, codec] : {std::tuple<std::string, uint32_t, std::string>{"a.mp4", 15, "H264"},
                                            {"a.avi", 14, "H264"},
                                            {"vp8.avi", 12, "VP8"}}) {
        const std::string path = runtime.folder / name;
        ASSERT_OK(Mvd_FileRecSendStart(sender, path, type, 320, 180, 2));
        MediaFiles::FilmInfo info;
        const auto describe = [&](MediaFiles& files) { return files.FileGetCodecInfo(path, info); };
        ASSERT_TRUE(runtime.runUntil([&] { return sees("Ann", 5) && onFiles(describe) == 0 && info.frames >= 15; }));
        EXPECT_EQ(info.codec.pcName, codec);
        EXPECT_EQ(info.codec.iXRes, 320);
        // What a killed program leaves is what is on the disk at that moment, perhaps with half a write at its end.
        shell("mkdir -p lost && cp " + name + "* lost && truncate -s -37 lost/" + name);
        ASSERT_OK(Mvd_FileRecSendStop(sender));
    }
    support::writeFile(lost + "/other.avi", "no film, but no companion either");

    ASSERT_OK(onFiles([&](MediaFiles& files) { return files.FileRecoverDir(lost); }));
    EXPECT_EQ(shell("ls lost"), "a.avi\na.mp4\nother.avi\nvp8.avi\n");
    for (const std::string name : {"lost/a.mp4", "lost/a.avi", "lost/vp8.avi"}) {
        EXPECT_GE(picturesIn(name, "Ann", 320, 180), 5u) << name;
        EXPECT_GE(std::atoi(probe("-select_streams v " + name, "nb_frames").c_str()), 10)
            << "its header tells its length";
    }

    support::writeFile(lost + "/other.avi.index", "");
    EXPECT_NE(onFiles([&](MediaFiles& files) { return files.FileRecoverDir(lost); }), ZOS_OK);
    EXPECT_EQ(support::readFile(lost + "/other.avi"), "no film, but no companion either");
}

TEST_F(Files, ARecordingOnAFullDiskStopsCountingAsStarted) {
    const std::string path = runtime.folder / "full.mp4";
    fs::create_symlink("/dev/full", path);
    startPair();
    ASSERT_OK(Mvd_FileRecSendStart(sender, path, 15, 320, 180, 0));
    EXPECT_TRUE(runtime.runUntil([&] { return Mvd_FileRecSendStart(sender, path, 15, 320, 180, 0) != ZOS_OK; }));
    EXPECT_TRUE(sees("Ann"));
}

TEST_F(Files, AWatchedFilmIsSteppedSoughtAndPlayedToItsEnd) {
    const std::string film = makeFilm("a.mp4", "-c:v libx264");
    const Viewer view(film);
    int id = 0;
    ASSERT_OK(onFiles([&](MediaFiles& files) { return files.FilePlayLocallyStart(film, false, false, true, id); }));
    ASSERT_OK(onFiles([&](MediaFiles& files) { return files.FilePlaySeek(id, 660) | files.FilePlayProceed(id, 2); }));
    const std::string raw = support::readFile(runtime.folder / "film.yuv");
    const auto isShowing = [&](size_t frame) {
        const size_t size = raw.size() / FilmFrames;
        const auto original = I420Frame::copyOf(asBytes(raw).subspan(frame * size, size), 320, 180);
        return runtime.runUntil([&] { return FrameStamp::findAll(view.last()) == FrameStamp::findAll(original); });
    };
    EXPECT_TRUE(isShowing(12));
    ASSERT_OK(
        onFiles([&](MediaFiles& files) { return files.FilePlaySetSpeed(id, 2) | files.FilePlaySetStatus(id, true); }));
    EXPECT_TRUE(isShowing(FilmFrames - 1));
    EXPECT_OK(onFiles([&](MediaFiles& files) { return files.FilePlayLocallyStop(id); }));
}

TEST_F(Files, APhonesFilmIsShownUpright) {
    const std::string film = makeFilm("phone.mp4", "-vf transpose=clock -c:v libx264");
    // The matrix in the track's header, written by hand, since each version of ffmpeg has another option for it.
    std::string bytes = support::readFile(film);
    const std::string upright = "\0\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\1\0\0"s;
    const std::string lying = "\0\0\0\0\xff\xff\0\0\0\0\0\0\0\1\0\0\0\0\0\0"s;
    support::writeFile(film, bytes.replace(bytes.find(upright, bytes.find("tkhd")), upright.size(), lying));
    ASSERT_EQ(picturesIn("phone.mp4", "Fay", 320, 180), size_t{FilmFrames}) << "as ffmpeg turns it";

    const Viewer preview(film);
    ASSERT_OK(Mvd_FilePlayAsCamera(film, 0, true));
    ASSERT_TRUE(runtime.runUntil([&] { return preview.pictures() > 0; }));
    EXPECT_EQ(FrameStamp::findAll(preview.last().upright()).size(), 1u);
}

TEST_F(Files, WhatIsNoFilmIsRefusedAndADamagedOnePlaysAsFarAsItCan) {
    const std::string good = makeFilm("good.mp4", "-c:v libx264 -movflags faststart");
    const std::string bad = runtime.folder / "bad.mp4";
    for (const std::string content : {"", "plain text", "ffconcat version 1.0\nfile good.mp4\n"}) {
        support::writeFile(bad, content);
        EXPECT_EQ(Mvd_FilePlayAsCamera(bad, 0, true), ZOS_FAILED) << content;
    }

    const std::string bytes = support::readFile(good);
    support::writeFile(bad, bytes.substr(0, bytes.size() * 3 / 4));
    ASSERT_OK(Mvd_FilePlayAsCamera(bad, 0, false) | Mvd_CaptureAttach(sender, bad));
    EXPECT_TRUE(awaitEvent(MVD_EVNT_FILE_ENDED, sender));
}

} // namespace
} // namespace rtc::mvd
