#include "rtc/media/devices/audio/MdlAudio.h"
#include "tests/rtc/media/audio/rig/EchoScene.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"

#include <gmock/gmock.h>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

double reductionDb(SoundSpan before, SoundSpan after, double from, double to) {
    return levelDb(between(before, from, to)) - levelDb(between(after, from, to));
}

TEST(Echo, IsFoundAndCancelledWhateverItsDelayAndDrift) {
    const Sound played = speech(10);
    for (const EchoRoom& room : {EchoRoom{40, 0}, EchoRoom{500, 0}, EchoRoom{200, 100}, EchoRoom{120, -300}}) {
        SCOPED_TRACE(room.delayMs);
        audio::MicrophoneProcessor processor;
        const Sound heard = room.echoOf(played);
        EXPECT_GT(reductionDb(heard, cancelEcho(processor, played, heard), 6, 10), 30);
        EXPECT_NEAR(processor.echoDelay().value().medianMs, room.delayMs, 15);
    }
}

TEST(Echo, IsFoundAgainAfterItsDelayHasJumped) {
    const Sound played = speech(14);
    Sound heard = EchoRoom{80}.echoOf(played);
    const Sound later = EchoRoom{230}.echoOf(played);
    std::copy(later.begin() + 5 * audio::SampleRate, later.end(), heard.begin() + 5 * audio::SampleRate);
    audio::MicrophoneProcessor processor;
    EXPECT_GT(reductionDb(heard, cancelEcho(processor, played, heard), 11, 14), 30);
}

TEST(Echo, IsNotHeardInATalkWithPausesAndJumps) {
    const EchoScene scene(speech(65), speech(33, 1), {80, 40, -12, 100});
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    const EchoScene::Figures figures = EchoScene::judge(scene.sentThrough(processor), scene.near());
    EXPECT_LT(figures.firstWordsDb, -45);
    EXPECT_LT(figures.settledDb, -55);
    EXPECT_LT(figures.afterPauseDb, -55);
    EXPECT_LT(figures.afterJumpDb, -55);
    EXPECT_LT(figures.afterRestartDb, -55);
    EXPECT_LT(figures.nearLossDb, 1);
    EXPECT_LT(figures.bothTalkLossDb, 3);
}

TEST(Echo, IsHeldBackWhenTheMicrophoneIsSwitchedOnLate) {
    const Sound played = speech(10);
    Sound heard = EchoRoom{}.echoOf(played);
    std::fill_n(heard.begin(), 5 * audio::SampleRate, 0);
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    EXPECT_LT(levelDb(between(cancelEcho(processor, played, heard), 5, 6)), -45);
}

TEST(Echo, LetsTheNearTalkerThroughWhileBothSpeak) {
    const Sound played = speech(14);
    Sound near(8 * audio::SampleRate);
    audio::append(near, speech(6, 1));
    Sound heard = EchoRoom{150, 50}.echoOf(played);
    audio::mixInto(heard, near);
    audio::MicrophoneProcessor processor;
    const Sound left = cancelEcho(processor, played, heard);
    EXPECT_NEAR(reductionDb(near, left, 8, 14), 0, 1);
    EXPECT_GT(likeness(between(left, 8, 14), near), 0.85);
}

TEST(Echo, LeavesAHeadsetsMicrophoneAlone) {
    const Sound near = speech(20, 1);
    audio::MicrophoneProcessor processor;
    const Sound left = cancelEcho(processor, speech(20), near);
    EXPECT_FALSE(processor.echoDelay());
    EXPECT_TRUE(std::ranges::equal(between(left, 4, 20), between(near, 4, 20)));
}

class Processing : public testing::Test, protected VoiceRig {
protected:
    /// What the channels are given to send.
    Sound processed(SoundSpan microphone) {
        Sound sound;
        const auto tap = engine().externalMedia().OpenTap(AllChannels, TapPoint::Microphone, audio::SampleRate,
                                                          [&](SoundSpan block) { audio::append(sound, block); });
        speak(microphone);
        return sound;
    }
};

TEST_F(Processing, TheSystemsEchoCancellerIsTheEngines) {
    const Sound played = speech(7);
    const Sound heard = EchoRoom{}.echoOf(played);
    ASSERT_EQ(engine().hardware().EnableBuiltInAEC(true), 0);
    ASSERT_EQ(Mdl_AudioInputStart(MdlAudioRemoteIo, 0, 0, false, false), 0) << "which must not switch it off";
    const auto feed = engine().externalMedia().OpenPlayoutFeed(AllChannels, audio::SampleRate);
    Sound left;
    for (int second = 0; second < 7; ++second) {
        feed->write(between(played, second, second + 1));
        audio::append(left, processed(between(heard, second, second + 1)));
    }
    EXPECT_GT(reductionDb(heard, left, 5, 7), 25);
}

TEST_F(Processing, NoiseIsReducedAndSpeechKept) {
    std::mt19937 random;
    Sound noise(3 * audio::SampleRate);
    std::ranges::generate(noise, [&] { return int16_t(std::normal_distribution(0., 150.)(random)); });
    ASSERT_EQ(engine().audioProcessing().SetNsStatus(true, NsLevel::High), 0);
    EXPECT_GT(reductionDb(noise, processed(noise), 2, 3), 12);
    const Sound talk = speech(3);
    audio::mixInto(noise, talk);
    EXPECT_NEAR(reductionDb(talk, processed(noise), 0, 3), 0, 1.5);
}

TEST_F(Processing, GainControlRaisesAQuietTalkerAndKeepsALoudOneFromClipping) {
    const Sound loud = speech(6);
    Sound quiet = loud;
    audio::scale(quiet, 0.15f);
    for (const AgcMode mode : {AgcMode::Digital, AgcMode::Fixed}) {
        ASSERT_EQ(engine().audioProcessing().SetAgcStatus(true, mode), 0);
        EXPECT_NEAR(-reductionDb(quiet, processed(quiet), 4, 6), 9, 2) << int(mode);
        EXPECT_LT(audio::peakOf(processed(loud)), 32767) << int(mode);
    }
}

} // namespace
