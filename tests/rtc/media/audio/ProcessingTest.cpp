#include "rtc/media/audio/processing/DriftEstimator.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/sound/Fft.h"
#include "tests/rtc/media/audio/rig/EchoScene.h"
#include "tests/rtc/media/audio/rig/EchoTalk.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"

#include <gmock/gmock.h>
#include <numbers>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

double reductionDb(SoundSpan before, SoundSpan after, double from, double to) {
    return levelDb(between(before, from, to)) - levelDb(between(after, from, to));
}

TEST(Fft, GivesTheSumsOfItsDefinitionAndTheSignalAgain) {
    std::mt19937 random;
    std::uniform_real_distribution<float> sample(-1, 1);
    for (const size_t size : {16, 32, 64, 512}) {
        const audio::Fft fft(size);
        std::vector<float> signal(size);
        std::ranges::generate(signal, [&] { return sample(random); });
        const audio::Spectrum spectrum = fft.forward(signal);
        for (size_t bin = 0; bin <= size / 2; ++bin) {
            std::complex<double> sum = 0;
            for (size_t i = 0; i < size; ++i)
                sum += double(signal[i]) * std::polar(1., -2 * std::numbers::pi * double(bin * i) / double(size));
            EXPECT_LT(std::abs(std::complex<double>(spectrum[bin]) - sum), 1e-4) << size << ' ' << bin;
        }
        const std::vector<float> back = fft.inverse(spectrum);
        for (size_t i = 0; i < size; ++i)
            EXPECT_NEAR(back[i] / float(size), signal[i], 1e-5);
    }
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

TEST(Echo, ThatJumpsByHalfAMillisecondIsNotTakenForADrift) {
    const Sound played = speech(8);
    constexpr size_t Jump = 8;
    audio::DriftEstimator estimator;
    const auto block = [&](size_t begin) {
        return std::vector<float>(played.begin() + ptrdiff_t(begin),
                                  played.begin() + ptrdiff_t(begin + audio::DriftEstimator::BlockLength));
    };
    for (size_t at = Jump; at + audio::DriftEstimator::BlockLength <= played.size(); at += 240 * audio::SamplesPerMs) {
        estimator.look(block(at), block(at < 2 * audio::SampleRate ? at : at - Jump), int64_t(at), 0);
        EXPECT_EQ(estimator.drift(), 0) << "after " << double(at) / audio::SampleRate << " s";
    }
}

TEST(Echo, ThatBeginsAWhileAfterADeviceWasOpenedAnewIsNotTakenForGone) {
    constexpr size_t Opened = 8 * audio::SampleRate;
    constexpr size_t Begins = Opened + 300 * audio::SamplesPerMs;
    const Sound played = speech(10);
    Sound heard = EchoRoom{.delayMs = 120, .ringsMs = 0}.echoOf(played);
    const Sound later = EchoRoom{.delayMs = 70, .ringsMs = 0}.echoOf(played);
    std::copy(later.begin() + Begins, later.end(), heard.begin() + Begins);
    // Until then somebody hums, so the microphone isn't a silent one.
    for (size_t i = Opened; i < Begins; ++i)
        heard[i] = int16_t(1000 * std::sin(2 * std::numbers::pi * 300 * double(i) / audio::SampleRate));
    audio::MicrophoneProcessor processor;
    cancelEcho(processor, SoundSpan(played).first(Opened), SoundSpan(heard).first(Opened));
    processor.expectEchoToMove();
    const Sound sent = cancelEcho(processor, SoundSpan(played).subspan(Opened), SoundSpan(heard).subspan(Opened));
    EXPECT_LT(loudestDb(SoundSpan(sent).subspan(Begins - Opened + 10 * audio::SamplesPerMs)), -50);
}

TEST(Echo, IsSoonRemovedAgainWhenThePhoneHasBeenMoved) {
    const Sound played = speech(26);
    Sound heard = EchoRoom{.delayMs = 120, .ringsMs = 200}.echoOf(played);
    // With another delay the room's reflections are others, too.
    const Sound later = EchoRoom{.delayMs = 121, .ringsMs = 500}.echoOf(played);
    std::copy(later.begin() + 10 * audio::SampleRate, later.end(), heard.begin() + 10 * audio::SampleRate);
    audio::MicrophoneProcessor processor;
    EXPECT_LT(loudestDb(between(cancelEcho(processor, played, heard), 12, 20)), -55);

    // When the near talker stops, the filter has learnt only a part of the new path.
    Sound near(8 * audio::SampleRate);
    audio::append(near, speech(12, 1));
    audio::mixInto(heard, near);
    audio::MicrophoneProcessor another;
    EXPECT_LT(loudestDb(between(cancelEcho(another, played, heard), 23, 26)), -55);
}

TEST(Echo, IsLearntAnewAlsoWhenTheNewReflectionsHideWhatIsKnown) {
    const Sound played = speech(24);
    // At these places the old path's prediction is right too seldom to be learnt further.
    for (const unsigned place : {25, 31}) {
        SCOPED_TRACE(place);
        EchoRoom room{.delayMs = 150, .echoDb = -12, .ringsMs = 700};
        Sound heard = room.echoOf(played);
        room.place = place;
        const Sound later = room.echoOf(played);
        std::copy(later.begin() + 10 * audio::SampleRate, later.end(), heard.begin() + 10 * audio::SampleRate);
        audio::MicrophoneProcessor processor;
        EXPECT_LT(loudestDb(between(cancelEcho(processor, played, heard), 15, 24)), -55);
    }
}

TEST(Echo, ThatTheRoomsNoiseHadCoveredIsRemovedWhenTheSpeakerIsTurnedUp) {
    const Sound played = speech(20);
    Sound heard = EchoRoom{.delayMs = 100, .echoDb = -40, .ringsMs = 0, .loudness = {{8, 32}}}.echoOf(played);
    std::mt19937 random;
    std::normal_distribution<float> noise(0, 60);
    for (int16_t& sample : heard)
        sample = audio::toSample(float(sample) + noise(random));
    audio::MicrophoneProcessor processor;
    EXPECT_LT(loudestDb(between(cancelEcho(processor, played, heard), 18, 20)), -50);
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

/// The far end hears more than this of itself.
constexpr double AudibleEchoDb = -55;

TEST(Echo, ThatJumpsWithinAWordIsMostlyHeardForLessThanATenthOfASecond) {
    EchoRoom room{120, 0, -12};
    room.jumps = {{6, 0, 125}, {8, 0, 80}, {10, 45, 125}, {12, 0, 220}, {14, 0, 180}, {16, 0, 95}, {18, 15, 110}};
    std::vector<int> scrapsMs;
    // How much is heard depends on what is being said at that moment.
    for (const int talker : {0, 1, 2}) {
        const Sound played = speech(20, talker);
        Sound heard = room.echoOf(played);
        // The near end has just said something, so that it may well be going on.
        const Sound near = speech(20, talker + 1);
        for (const EchoRoom::Jump& jump : room.jumps)
            audio::mixInto(std::span(heard).subspan(size_t((jump.atSeconds - 1) * audio::SampleRate)),
                           between(near, jump.atSeconds - 1, jump.atSeconds - 0.2));
        audio::MicrophoneProcessor processor;
        const Sound sent = cancelEcho(processor, played, heard);
        for (const EchoRoom::Jump& jump : room.jumps)
            scrapsMs.push_back(audibleMs(between(sent, jump.atSeconds, jump.atSeconds + 1), AudibleEchoDb));
    }
    std::ranges::sort(scrapsMs);
    EXPECT_LT(scrapsMs[scrapsMs.size() / 2], 100);
    EXPECT_LT(scrapsMs.back(), 250) << "which is a syllable";
}

TEST(Echo, OfASpeakerThatWasLostForAMomentIsNotLetThrough) {
    // What was said last rings on in the room.
    EchoRoom room{.delayMs = 100, .echoDb = -12, .ringsMs = 400};
    for (int at = 6; at < 20; at += 2)
        room.jumps.push_back({double(at), 500, at % 4 == 0 ? 100 : 60});
    int letThroughMs = 0;
    // With espeak-ng 1.52 the other two sound a little different each second.
    for (const int talker : {0, 2}) {
        const Sound played = speech(20, talker);
        audio::MicrophoneProcessor processor;
        letThroughMs += audibleMs(between(cancelEcho(processor, played, room.echoOf(played)), 6, 20), AudibleEchoDb);
    }
    EXPECT_LT(letThroughMs, 400) << "in 14 times";
}

TEST(Echo, IsHeldBackWhenTheMicrophoneIsSwitchedOnLate) {
    const Sound played = speech(10);
    Sound heard = EchoRoom{}.echoOf(played);
    std::fill_n(heard.begin(), 5 * audio::SampleRate, 0);
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    EXPECT_LT(levelDb(between(cancelEcho(processor, played, heard), 5, 6)), -45);
}

TEST(Echo, IsRemovedAlsoWhenTheFarEndPausesJustAsTheNewPathBeginsToBeLearnt) {
    constexpr size_t MovedAt = 8 * audio::SampleRate;
    const Sound later = speech(6, 2);
    // The path is learnt anew some 0.1 s after the phone has been moved. One of these pauses begins at that moment.
    for (const int pauseMs : {50, 60, 70, 80, 90}) {
        SCOPED_TRACE(pauseMs);
        Sound played = speech(8 + pauseMs / 1000.);
        played.resize(played.size() + audio::SampleRate / 2);
        audio::append(played, later);
        Sound heard = EchoRoom{.delayMs = 120, .ringsMs = 0}.echoOf(played);
        const Sound fromWall = EchoRoom{.delayMs = 125, .echoDb = -12, .ringsMs = 0}.echoOf(played);
        audio::mixInto(std::span(heard).subspan(MovedAt), SoundSpan(fromWall).subspan(MovedAt));
        audio::MicrophoneProcessor processor;
        EXPECT_LT(loudestDb(between(cancelEcho(processor, played, heard), 13.5, 14.5)), -55);
    }
}

TEST(Echo, OfTwoSpeakersIsRemovedAlsoWhenTheFarEndPausesWhileItIsSought) {
    struct Row {
        int talker;
        int delayMs;
        int apartMs;
        int ringsMs;
        int pauseAtMs;
        int pauseMs;
    };
    // In the last two only the second echo is heard as the pause begins: it is long remembered, or found first.
    for (const Row& row : {Row{0, 144, 20, 700, 450, 1000}, Row{0, 148, 20, 700, 1350, 1000},
                           Row{0, 114, 30, 0, 325, 1500}, Row{2, 135, 30, 0, 375, 1000}}) {
        SCOPED_TRACE(row.delayMs);
        const Sound voice = speech(16, row.talker);
        const auto pauseAt = size_t(row.pauseAtMs) * audio::SamplesPerMs;
        Sound played(voice.begin(), voice.begin() + ptrdiff_t(pauseAt));
        played.resize(played.size() + size_t(row.pauseMs) * audio::SamplesPerMs);
        audio::append(played, SoundSpan(voice).subspan(pauseAt));
        EchoRoom room{.delayMs = row.delayMs, .echoDb = -12, .ringsMs = row.ringsMs};
        Sound heard = room.echoOf(played);
        room.delayMs += row.apartMs;
        audio::mixInto(heard, room.echoOf(played));
        audio::MicrophoneProcessor processor;
        EXPECT_LT(loudestDb(between(cancelEcho(processor, played, heard), 6, 17)), -55);
    }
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

TEST(Echo, TakesNothingFromANearTalkerWhoBeginsJustAfterTheFarEnd) {
    const Sound farVoice = speech(40);
    const Sound nearVoice = speech(40, 1);
    Sound played(40 * audio::SampleRate);
    Sound near(played.size());
    const auto say = [](Sound& to, SoundSpan voice, double from, double end) {
        std::ranges::copy(between(voice, from, end), to.begin() + ptrdiff_t(from * audio::SampleRate));
    };
    for (const int phrase : {0, 8, 16, 24, 32}) {
        say(played, farVoice, phrase, phrase + 5);
        if (phrase > 8)
            say(near, nearVoice, phrase + 0.4, phrase + 5);
    }
    audio::scale(near, 0.25);
    Sound heard = EchoRoom{130, 0, -10, 120}.echoOf(played);
    audio::mixInto(heard, near);
    audio::MicrophoneProcessor processor;
    const Sound left = cancelEcho(processor, played, heard);

    int audible = 0;
    int missing = 0;
    for (double at = 16; at < 40; at += 0.02) {
        const double spoken = levelDb(between(near, at, at + 0.02));
        audible += spoken > -50;
        missing += spoken > -50 && levelDb(between(left, at, at + 0.02)) < spoken - 10;
    }
    EXPECT_LT(missing, audible / 20);
}

TEST(Echo, TakesNothingFromTheFirstSentenceAfterAMuteKey) {
    constexpr size_t UnmutedAt = 14 * audio::SampleRate;
    Sound played = speech(15);
    played.resize(17 * audio::SampleRate);
    Sound near(UnmutedAt + audio::SampleRate / 2);
    audio::append(near, speech(2.5, 1));
    audio::scale(near, 0.25);
    std::mt19937 random;
    std::normal_distribution<float> noise(0, 15);
    for (const int mutedAt : {9, 11}) {
        SCOPED_TRACE(mutedAt);
        Sound heard = EchoRoom{.delayMs = 120, .echoDb = -12, .ringsMs = 300}.echoOf(played);
        for (int16_t& sample : heard)
            sample = audio::toSample(float(sample) + noise(random));
        audio::mixInto(heard, near);
        std::fill(heard.begin() + mutedAt * audio::SampleRate, heard.begin() + UnmutedAt, 0);
        audio::MicrophoneProcessor processor;
        const EchoTalk::Sent sent{cancelEcho(processor, played, heard), near};
        EXPECT_LT(sent.nearLostPercent(14.5, 16.5), 10);
    }
}

TEST(Echo, IsNotHeardAtAMuteKey) {
    const Sound played = speech(4);
    for (const double mutedAt : {1.1, 2., 2.4}) {
        Sound heard = EchoRoom{.delayMs = 120, .echoDb = -12, .ringsMs = 300}.echoOf(played);
        std::fill(heard.begin() + ptrdiff_t(mutedAt * audio::SampleRate), heard.end(), 0);
        audio::MicrophoneProcessor processor;
        const Sound left = cancelEcho(processor, played, heard);
        EXPECT_LT(levelDb(between(left, mutedAt, mutedAt + 0.01)), -80) << mutedAt;
    }
}

TEST(Echo, LeavesAHeadsetsMicrophoneAlone) {
    const Sound near = speech(20, 1);
    audio::MicrophoneProcessor processor;
    const Sound left = cancelEcho(processor, speech(20), near);
    EXPECT_FALSE(processor.echoDelay());
    EXPECT_TRUE(std::ranges::equal(between(left, 4, 20), between(near, 4, 20)));
}

constexpr EchoTalk::Turn FarThenBoth[] = {{1, 10, EchoTalk::Who::Far}, {11, 20, EchoTalk::Who::Both}};

EchoTalk::Sent talkIn(const EchoRoom& room, std::span<const EchoTalk::Turn> turns = FarThenBoth) {
    Sound farVoice = speech(20);
    Sound nearVoice = speech(20, 1);
    audio::scale(farVoice, 0.5f);
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    audio::MicrophoneProcessor processorWithoutEcho;
    return EchoTalk(farVoice, nearVoice, room, turns).sentThrough(processor, processorWithoutEcho);
}

TEST(Echo, IsRemovedWhateverTheSpeakerMakesOfIt) {
    struct Case {
        const char* speaker;
        EchoRoom room;
        double firstWordsDb;
        double laterDb;
        double betweenWordsDb;
    };
    const Case cases[] = {
        {"is turned up", {.echoDb = -12, .loudness = {{6, 9}}}, -45, -45, -45},
        {"is turned down", {.echoDb = -12, .loudness = {{6, -9}}}, -45, -45, -45},
        {"is louder than what it plays", {.echoDb = 6}, -35, -35, -35},
        {"overloads the microphone", {.echoDb = 12}, -35, -35, -35},
        {"distorts", {.echoDb = -6, .ringsMs = 400, .distortionDb = -13}, -55, -55, -55},
        {"stands in a hall", {.echoDb = 0, .ringsMs = 700}, -55, -55, -52},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(row.speaker);
        const EchoTalk::Sent sent = talkIn(row.room);
        EXPECT_LT(sent.echoDb(1, 6), row.firstWordsDb);
        EXPECT_LT(sent.echoDb(7, 11), row.laterDb);
        EXPECT_LT(sent.echoDb(11, 20), row.betweenWordsDb);
        EXPECT_LT(sent.nearLostPercent(11, 20), 10);
    }
}

TEST(Echo, IsSoonToldFromANearTalkerWhoSpeaksFromTheFirstWord) {
    constexpr EchoTalk::Turn Turns[] = {{1, 6, EchoTalk::Who::Both}};
    const EchoTalk::Sent sent = talkIn({.delayMs = 250, .echoDb = -12, .ringsMs = 400}, Turns);
    EXPECT_LT(sent.nearLostPercent(2, 6), 10);
}

TEST(Echo, ThatIsNotDueYetIsNotTakenForMovedWhenTheNearTalkerBegins) {
    constexpr EchoTalk::Turn Turns[] = {{12, 17, EchoTalk::Who::Far}, {18, 20, EchoTalk::Who::Both}};
    const EchoTalk::Sent sent = talkIn({.delayMs = 250, .echoDb = -12, .ringsMs = 300}, Turns);
    EXPECT_LT(sent.nearLostPercent(18, 20), 10);
}

TEST(Echo, ThatHasLongBeenRemovedIsNotSeenInANearTalkerWhoBeginsWithTheFarEnd) {
    for (const auto& [talker, delayMs] : {std::pair(1, 120), {2, 40}}) {
        SCOPED_TRACE(talker);
        Sound played(31 * audio::SampleRate);
        Sound near(played.size());
        const auto say = [](Sound& to, int voice, double from) {
            std::ranges::copy(between(speech(60, voice), from, from + 5),
                              to.begin() + ptrdiff_t(from * audio::SampleRate));
        };
        for (const double from : {6.5, 13., 26.})
            say(played, talker, from);
        for (const double from : {0., 19.5, 26.})
            say(near, talker + 1, from);
        audio::scale(near, 0.4);
        Sound heard = EchoRoom{.delayMs = delayMs, .echoDb = -12, .ringsMs = 0}.echoOf(played);
        audio::mixInto(heard, near);
        audio::MicrophoneProcessor processor;
        const EchoTalk::Sent sent{cancelEcho(processor, played, heard), near};
        EXPECT_LT(sent.nearLostPercent(26, 31), 5);
    }
}

TEST(Echo, ThatEndsWithHeadphonesTakesNothingFromTheNearTalker) {
    const EchoTalk::Sent sent = talkIn({.echoDb = -12, .loudness = {{12, EchoRoom::Loudness::Unplugged}}});
    EXPECT_LT(sent.nearLostPercent(12, 17), 25);
    EXPECT_LT(sent.nearLostPercent(17, 20), 10);
    EXPECT_LT(sent.echoDb(15, 20), -60);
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
