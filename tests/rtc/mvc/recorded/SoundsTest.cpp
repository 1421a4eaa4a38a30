#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class Sounds : public RecordedVoice {
protected:
    int play(uint32_t soundType, uint32_t lengthMs) {
        return voice().sounds.SndPlayStartByType("ring.wav", MVC_FILE_WAV, lengthMs, 1,
                                                 soundType | rtc::mvc::SoundPlayer::UncheckedFile);
    }
};

TEST_F(Sounds, ANewToneRestartsTheTime) {
    EXPECT_EQ(voice().sounds.TonePlay(16, 0), ZOS_FAILED);
    voice().sounds.TonePlay(1, 300);
    pass(100ms);
    voice().sounds.TonePlay(2, 300);
    takeCalls();
    pass(280ms);
    EXPECT_THAT(takeCalls(), IsEmpty());
    pass(40ms);
    EXPECT_THAT(takeCalls(), ElementsAre("StopPlayingDtmfTone()"));
}

TEST_F(Sounds, ATimedSoundLoopsStopsAndLosesItsChannelASecondLater) {
    takeCalls();
    play(40, 2000);
    EXPECT_THAT(takeCalls(), ElementsAre("CreateChannel()", "StartPlayout(0)", "StartPlayingFileLocally(0,1,1,1,0,0)",
                                         "RegisterObserver(0)"));
    pass(2500ms);
    EXPECT_THAT(takeCalls(), ElementsAre("StopPlayout(0)"));

    play(40, 5000);
    pass(1s);
    EXPECT_EQ(takeCalls().back(), "RegisterObserver(0)") << "the same type takes the channel over";
    Mvc_SndPlayStopByType(41);
    Mvc_SndPlayStopByType(MVC_SOUND_ALL);
    pass(1100ms);
    EXPECT_THAT(takeCalls(), ElementsAre("StopPlayout(0)", "DeleteChannel(0)"));
}

TEST_F(Sounds, ASoundThatCannotPlayIsRefusedAndLeavesNoChannel) {
    engine->refused = {"StartPlayingFileLocally"};
    EXPECT_EQ(play(40, 0), ZOS_FAILED);
    EXPECT_EQ(takeCalls().back(), "DeleteChannel(0)");

    engine->refused.clear();
    for (uint32_t type = 100; type < 132; ++type)
        ASSERT_EQ(play(type, 1000), ZOS_OK);
    EXPECT_EQ(play(132, 1000), ZOS_FAILED);
    EXPECT_EQ(Mvc_SndPlayStartX("a.aac", MVC_FILE_AAC, 0, 1, 0, 0), ZOS_FAILED);
}

TEST_F(Sounds, ARepeatedStartLetsARecordingGoOn) {
    takeCalls();
    Mvc_RecPlayStart(MVC_STREAM_ALL, "room.aac", MVC_FILE_AAC);
    Mvc_RecPlayStart(MVC_STREAM_NONE, "room.aac", MVC_FILE_AAC);
    Mvc_Close(open(true));
    Mvc_RecPlayStop(MVC_STREAM_ALL);
    Mvc_RecPlayStart(MVC_STREAM_ALL, "room.aac", MVC_FILE_AAC);
    EXPECT_EQ(Mvc_RecPlayStart(MVC_STREAM_ALL, "room.ilbc", MVC_FILE_ILBC), ZOS_FAILED);
    EXPECT_THAT(takeCalls(),
                ElementsAre("StartRecordingPlayout(-1)", "StopRecordingPlayout(-1)", "StartRecordingPlayout(-1)"));
}

TEST_F(Sounds, OneSignalAtATimeIsRecordedToACallback) {
    using enum rtc::mvc::Recorder::Signal;
    auto& recorder = voice().recorder;
    const auto ignore = [](rtc::ByteSpan) { return ZOS_OK; };
    EXPECT_EQ(recorder.RecSndStartX(EchoCancelled, ignore), ZOS_FAILED) << "the system cancels the echo";
    Mvc_DspSetAecMode(MVC_AEC_NORMAL);
    EXPECT_EQ(recorder.RecSndStartX(EchoCancelled, ignore), ZOS_OK);
    EXPECT_EQ(recorder.RecSndStartX(Microphone, ignore), ZOS_FAILED);
    EXPECT_EQ(recorder.RecSndStop(), ZOS_OK);
    EXPECT_THAT(takeCalls(), Contains("StopAecRecording()"));
    EXPECT_EQ(recorder.RecSndStop(), ZOS_FAILED);
}

} // namespace
