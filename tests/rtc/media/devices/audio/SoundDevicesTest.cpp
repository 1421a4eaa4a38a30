#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/devices/audio/PlayoutGaps.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"
#include "tests/support/sound/server/SoundServer.h"

#include <dlfcn.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <mutex>
#include <sys/stat.h>

namespace {

using namespace qivmme;
using namespace support;

/// An engine that plays a file in a loop, and keeps what its microphone hears.
class Devices : public testing::Test, private VoiceEngineObserver, private VoEDeviceObserver {
protected:
    Devices() {
        // Whatever a test does, it can't reach the sound of the machine that runs it.
        support::SoundServer::confineTo(folder.path());
        rtc::setSetting("media.microphone", "");
        rtc::setSetting("media.speaker", "");
        writeWav(folder / "talk.wav", talk);

        engine->base().Init();
        engine->base().RegisterVoiceEngineObserver(*this);
        engine->hardware().RegisterObserver(*this);
        const int channel = engine->base().CreateChannel();
        engine->base().StartPlayout(channel);
        engine->file().StartPlayingFileLocally(channel, folder / "talk.wav", true, SoundFileFormat::Wav);
        _tap = engine->externalMedia().OpenTap(AllChannels, TapPoint::Microphone, audio::SampleRate,
                                               [this](SoundSpan block) {
                                                   const std::lock_guard lock(_mutex);
                                                   audio::append(_captured, block);
                                               });
    }

    // Not in the destructor: the engine may still report, and a derived test is no longer whole by then.
    void TearDown() override {
        engine->base().Terminate();
        stopPaths();
    }

    static void stopPaths() {
        Mdl_AudioInputStop(MdlAudioVoiceIo);
        Mdl_AudioOutputStop(MdlAudioVoiceIo);
    }
    static bool startPaths() {
        return Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false) == 0 &&
               Mdl_AudioOutputStart(MdlAudioVoiceIo, 0, 0) == 0;
    }

    /// The microphone's next sound of this length.
    Sound capture(double seconds) {
        const auto swapIfLonger = [this](size_t length, Sound& sound) {
            const std::lock_guard lock(_mutex);
            const bool longer = _captured.size() >= length;
            if (longer)
                sound = std::exchange(_captured, {});
            return longer;
        };
        Sound sound;
        swapIfLonger(0, sound);
        EXPECT_TRUE(eventually([&] { return swapIfLonger(size_t(seconds * audio::SampleRate), sound); }));
        return sound;
    }

    bool microphoneHears(SoundSpan speech) {
        return eventually([&] { return contains(capture(2), speech); });
    }

    const TempDir folder;
    const Sound talk = speech(4);
    std::atomic<int> microphoneFailures = 0;
    std::atomic<int> speakerFailures = 0;
    std::atomic<bool> usable = true;
    const std::unique_ptr<VoiceEngine> engine = VoiceEngine::Create();

private:
    void onVoiceEvent(int, VoiceEvent event) override {
        microphoneFailures += event == VoiceEvent::RecordingDeviceFailed;
        speakerFailures += event == VoiceEvent::PlayoutDeviceFailed;
    }
    void onDevicesUsable(bool now) override { usable = now; }

    std::mutex _mutex;
    Sound _captured;
    std::unique_ptr<SoundTap> _tap;
};

TEST_F(Devices, FilesStandInWhenASettingSaysSo) {
    const Sound other = speech(3, 1);
    rtc::setSetting("media.microphone", "file:" + folder / "other.wav");
    rtc::setSetting("media.speaker", "file:" + folder / "speaker.wav");
    EXPECT_FALSE(startPaths()) << "the file isn't there yet";
    writeWav(folder / "other.wav", other);
    ASSERT_TRUE(startPaths());
    EXPECT_TRUE(microphoneHears(other));
    EXPECT_TRUE(eventually([&] { return contains(readWav(folder / "speaker.wav"), talk); }));

    Mdl_AudioSetInterrupted(true);
    ASSERT_TRUE(eventually([&] { return !usable; }));
    EXPECT_EQ(audio::peakOf(capture(0.3)), 0);
    Mdl_AudioSetInterrupted(false);
    EXPECT_TRUE(eventually([&] { return usable.load(); }));
}

TEST_F(Devices, MissingOnesStartSilentAndAreReported) {
    ASSERT_TRUE(startPaths());
    EXPECT_TRUE(eventually([&] { return microphoneFailures == 1 && speakerFailures == 1; }));
    EXPECT_EQ(audio::peakOf(capture(0.3)), 0);
}

// ALSA waits for somebody to write its configuration, and nobody ever does, not even when the process ends.
TEST_F(Devices, ThatHangHoldNobodyUpAndDontPileUp) {
    const std::string configuration = folder / "alsa.conf";
    ASSERT_EQ(mkfifo(configuration.c_str(), 0600), 0);
    setenv("ALSA_CONFIG_PATH", configuration.c_str(), 1);
    const auto threads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };

    std::ptrdiff_t most = 0;
    for (int meeting = 1; meeting <= 5; ++meeting) {
        ASSERT_TRUE(startPaths());
        EXPECT_TRUE(eventually([&] { return microphoneFailures == meeting && speakerFailures == meeting; }));
        stopPaths();
        if (meeting == 3)
            most = threads();
    }
    EXPECT_TRUE(eventually([&] { return threads() <= most; }));
}

// Its library is linked to the sound library, and would be found next.
TEST(Jack, IsReplacedByTheProgram) {
    Dl_info jack{};
    Dl_info program{};
    ASSERT_TRUE(dladdr(dlsym(RTLD_DEFAULT, "jack_client_open"), &jack));
    ASSERT_TRUE(dladdr(reinterpret_cast<void*>(&Mdl_AudioInputStop), &program));
    EXPECT_EQ(jack.dli_fbase, program.dli_fbase);
}

class SoundServer : public Devices {
protected:
    void SetUp() override {
        if (!support::SoundServer::isInstalled())
            GTEST_SKIP() << "scripts/fetch-sound-server could not get the package";
    }

    void startServer() { server.emplace(folder.path()); }

    std::optional<support::SoundServer> server;
};

TEST_F(SoundServer, IsUsedAgainAfterItHasDied) {
    startServer();
    ASSERT_TRUE(startPaths());
    EXPECT_TRUE(microphoneHears(talk));

    server.reset();
    EXPECT_TRUE(eventually([&] { return microphoneFailures > 0 && speakerFailures > 0; }));
    EXPECT_TRUE(eventually([&] { return audio::peakOf(capture(0.5)) == 0; }));
    startServer();
    EXPECT_TRUE(microphoneHears(talk));
}

// The next meeting begins while the devices of the last one still wait for the old server.
TEST_F(SoundServer, ThatHangsHoldsNobodyUp) {
    startServer();
    ASSERT_TRUE(startPaths());
    ASSERT_TRUE(microphoneHears(talk));
    server->hang();
    stopPaths();
    const support::SoundServer next(folder.path());
    ASSERT_TRUE(startPaths());
    EXPECT_TRUE(microphoneHears(talk));
}

TEST_F(SoundServer, ItsEchoIsCancelledAndTheNearTalkerHeard) {
    startServer();
    ASSERT_TRUE(startPaths());
    ASSERT_TRUE(microphoneHears(talk));
    // On a busy machine our stream may just be opened anew.
    const std::string soften = "pactl set-sink-input-volume $(pactl list short sink-inputs | cut -f1 | head -1) -12dB";
    ASSERT_TRUE(eventually([&] { return outputOf(soften + " && echo done || true") == "done\n"; }));
    ASSERT_EQ(engine->hardware().EnableBuiltInAEC(true), 0);
    EXPECT_TRUE(eventually([&] { return levelDb(capture(4)) < -55; }));

    const Sound near = speech(20, 1);
    Sound said;
    for (int time = 0; time < 6; ++time)
        audio::append(said, near);
    writeWav(folder / "near.wav", said);
    const Program talker("paplay '" + folder / "near.wav" + "'");
    EXPECT_TRUE(microphoneHears(near));
    // On a busy machine the echo may jump a few times, and he is held back until it has been found again.
    EXPECT_TRUE(eventually([&] { return std::abs(levelDb(capture(4)) - levelDb(near)) < 3; }));
}

TEST_F(SoundServer, ItsEchoStaysAwayAfterItWasRestarted) {
    startServer();
    ASSERT_TRUE(startPaths());
    ASSERT_TRUE(microphoneHears(talk));
    ASSERT_EQ(engine->hardware().EnableBuiltInAEC(true), 0);
    EXPECT_TRUE(eventually([&] { return levelDb(capture(4)) < -55; }));

    // Tried again because on a busy machine the echo may jump once more meanwhile.
    EXPECT_TRUE(eventually([&] {
        server.reset();
        EXPECT_TRUE(eventually([&] { return audio::peakOf(capture(3)) == 0; }));
        startServer();
        return loudestDb(capture(5)) < -55;
    }));
}

TEST_F(SoundServer, ThatStoodStillLeavesTheEchoInItsPlace) {
    startServer();
    ASSERT_TRUE(startPaths());
    ASSERT_TRUE(microphoneHears(talk));

    std::mutex mutex;
    Sound played;
    Sound heard;
    const auto tapInto = [&](Sound& sound, TapPoint point) {
        return engine->externalMedia().OpenTap(AllChannels, point, audio::SampleRate, [&](SoundSpan block) {
            const std::lock_guard lock(mutex);
            audio::append(sound, block);
        });
    };
    const std::array taps{tapInto(played, TapPoint::Playout), tapInto(heard, TapPoint::Microphone)};
    // By how many samples the microphone's next two seconds are behind what the engine has played, as it counts them.
    const auto echoLag = [&] {
        constexpr size_t Length = 2 * audio::SampleRate;
        const auto count = [&] {
            const std::lock_guard lock(mutex);
            return std::min(played.size(), heard.size());
        };
        const size_t begin = count();
        EXPECT_TRUE(eventually([&] { return count() >= begin + Length; }));
        const std::lock_guard lock(mutex);
        return lagOf(SoundSpan(heard).subspan(begin, Length), SoundSpan(played).subspan(begin, Length));
    };
    // Tried again because on a busy machine a pause may grow so long that it counts as the end of the stream.
    EXPECT_TRUE(eventually([&] {
        const int before = echoLag();
        server->standStill(std::chrono::milliseconds(120));
        return std::abs(echoLag() - before) < 2 * audio::SamplesPerMs;
    }));
}

TEST_F(SoundServer, GetsALargerBufferWhenItRunsDryTwice) {
    startServer();
    ASSERT_TRUE(startPaths());
    ASSERT_TRUE(microphoneHears(talk));
    const auto bufferUs = [] {
        return std::stoi("0" + outputOf("pactl list sink-inputs | sed -n 's/.*Buffer Latency: \\([0-9]*\\).*/\\1/p'"));
    };
    // At first the buffer is of 25 ms. On a busy machine it may have grown already.
    EXPECT_TRUE(eventually([&] {
        server->standStill(std::chrono::milliseconds(80));
        capture(0.5);
        return bufferUs() > 35'000;
    }));
    EXPECT_TRUE(microphoneHears(talk));
}

TEST(PlayoutGaps, AreToldFromRequestsThatAreOnlyLate) {
    using namespace std::chrono_literals;
    constexpr size_t Request = 5 * audio::SamplesPerMs;
    audio::PlayoutGaps gaps;
    auto now = audio::PlayoutGaps::Clock::now();
    const auto gapIn = [&](int requests, std::chrono::milliseconds interval) {
        size_t gap = 0;
        for (; requests > 0; --requests)
            gap += gaps.onRequest(Request, now += interval);
        return gap;
    };
    EXPECT_EQ(gapIn(100, 5ms), 0u);
    now += 15ms;
    EXPECT_EQ(gapIn(3, 0ms) + gapIn(100, 5ms), 0u);
    now += 55ms;
    EXPECT_NEAR(double(gapIn(3, 0ms) + gapIn(100, 5ms)), 40 * audio::SamplesPerMs, audio::SamplesPerMs / 4.);
}

// The server's default is then what the speaker plays, and with it all that the user's other programs do.
TEST_F(SoundServer, WithoutAMicrophoneNothingIsCapturedUntilOneIsPluggedIn) {
    const auto pullOutMicrophones = [] {
        outputOf("pactl list short modules | grep source_name= | cut -f1 | xargs -n 1 pactl unload-module");
        return outputOf("pactl get-default-source") == "speaker.monitor\n";
    };
    startServer();
    ASSERT_TRUE(pullOutMicrophones());
    ASSERT_TRUE(startPaths());
    EXPECT_TRUE(eventually([&] { return microphoneFailures == 1; }));
    EXPECT_FALSE(Mdl_AudioInputHasDevice());
    EXPECT_EQ(audio::peakOf(capture(2)), 0);

    outputOf("pactl load-module module-remap-source source_name=microphone master=speaker.monitor");
    EXPECT_TRUE(microphoneHears(talk));
    EXPECT_TRUE(Mdl_AudioInputHasDevice());
    ASSERT_TRUE(pullOutMicrophones());
    EXPECT_TRUE(eventually([&] { return audio::peakOf(capture(3)) == 0; }));
}

TEST_F(SoundServer, AChosenMicrophoneThatIsPulledOutGivesWayToTheDefault) {
    startServer();
    ASSERT_TRUE(startPaths());
    // On a busy machine the server may be too slow to be waited for.
    ASSERT_TRUE(eventually([&] {
        int index = 0;
        SoundDeviceName device;
        while (engine->hardware().GetRecordingDeviceName(index, device) == 0 && device.uniqueId != "deaf")
            ++index;
        return device.uniqueId == "deaf" && engine->hardware().SetRecordingDevice(index) == 0;
    }));
    ASSERT_TRUE(
        eventually([] { return !outputOf("pactl list short source-outputs | grep protocol-native || true").empty(); }));
    EXPECT_TRUE(eventually([&] { return audio::peakOf(capture(1)) == 0; }));

    outputOf("pactl unload-module $(pactl list short modules | grep source_name=deaf | cut -f1)");
    EXPECT_TRUE(microphoneHears(talk));
}

} // namespace
