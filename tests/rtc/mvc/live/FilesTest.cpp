#include "rtc/mvc/MvcwModule.h"
#include "tests/rtc/mvc/live/LiveVoice.h"
#include "tests/support/Program.h"

namespace {

class Files : public LiveVoice {
protected:
    Files() { support::writeWav(wav, otherSpeech); }

    /// What ffmpeg hears in a file.
    support::Sound decoded(const std::string& path) const {
        const std::string output = runtime.folder / "decoded.wav";
        support::outputOf("ffmpeg -v error -y -i " + path + " -ar 16000 " + output);
        return support::readWav(output);
    }

    const support::Sound otherSpeech = support::speech(10, 1);
    const std::string wav = runtime.folder / "other.wav";
};

TEST_F(Files, AConvertedFileIsPlayedAndItsEndReported) {
    const std::string amr = runtime.folder / "other.amr";
    const auto convert = [&](auto& engine) {
        return engine.recorder.FileConvert(wav, MVC_FILE_WAV, amr, MVC_FILE_AMR);
    };
    ASSERT_EQ(rtc::mvc::enter().run(convert).result(), ZOS_OK);

    ASSERT_EQ(Mvc_SndPlayStartX(amr, MVC_FILE_AMR, 0, 0, 0, 0), ZOS_OK);
    EXPECT_TRUE(hears(otherSpeech));
    EXPECT_FALSE(hadEvent(MVC_EVNT_SOUND_ENDED));

    ASSERT_EQ(Mvc_SndPlayStartX(wav, MVC_FILE_WAV, 0, 1, 100, 300), ZOS_OK);
    ASSERT_TRUE(runUntil([&] { return hadEvent(MVC_EVNT_SOUND_ENDED); }));
    EXPECT_THAT(events, testing::Contains(MvcEvnt{MVC_EVNT_SOUND_ENDED, MVC_STREAM_NONE, ~0u}));
    EXPECT_EQ(Mvc_SndPlayStartX(runtime.folder / "missing.wav", MVC_FILE_WAV, 0, 1, 0, 0), ZOS_FAILED);
}

TEST_F(Files, AFileIsSentInPlaceOfTheMicrophoneUntilItIsStopped) {
    const auto [talker, listener] = connect();
    ASSERT_EQ(Mvc_SndSendStartX(talker, wav, MVC_FILE_WAV, 0, true, false), ZOS_OK);
    EXPECT_TRUE(hears(otherSpeech));
    Mvc_SndSendStop(talker);
    EXPECT_TRUE(hears(speech));
}

TEST_F(Files, ARecordingHoldsAllThatWasPlayedThoughItsStartWasRepeated) {
    const std::string path = runtime.folder / "room.aac";
    ASSERT_EQ(Mvc_RecPlayStart(MVC_STREAM_ALL, path, MVC_FILE_AAC), ZOS_OK);
    connect();
    ASSERT_TRUE(hears(speech));
    listenFor(50);
    ASSERT_EQ(Mvc_RecPlayStart(MVC_STREAM_ALL, path, MVC_FILE_AAC), ZOS_OK);
    ASSERT_EQ(Mvc_RecPlayStop(MVC_STREAM_ALL), ZOS_OK);
    EXPECT_TRUE(support::contains(decoded(path), speech));
}

TEST_F(Files, ARecordingThatCanNoLongerBeWrittenFailsUntilItIsStopped) {
    const auto start = [](const std::string& path) { return Mvc_RecPlayStart(MVC_STREAM_ALL, path, MVC_FILE_AAC); };
    ASSERT_EQ(start("/dev/full"), ZOS_OK);
    connect();
    EXPECT_TRUE(runUntil([&] { return start("/dev/full") == ZOS_FAILED; }));
    EXPECT_EQ(start("/dev/full"), ZOS_FAILED);
    Mvc_RecPlayStop(MVC_STREAM_ALL);
    EXPECT_EQ(start("/dev/full"), ZOS_OK);
}

TEST_F(Files, APushGetsWhatIsPlayedAsAacFramesAlsoAfterAnotherHasEnded) {
    std::string frames;
    std::atomic<int> count = 0;
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    Mvc_OpenEN(
        [&](MVC_STREAM_ID, rtc::ByteSpan frame, uint32_t) { return frames += rtc::asText(frame), ++count, ZOS_OK; },
        false, id);
    MvcCdcCfg codec;
    Mvc_GetCdc(id, "AAC", codec);
    codec.packetTime = 32;
    Mvc_SetCdc(id, codec);
    EXPECT_EQ(Mvc_SetSendPayload(id, codec.payloadType), ZOS_OK);
    Mvc_SetRec(id, false);
    MVC_STREAM_ID other = MVC_STREAM_NONE;
    Mvc_OpenEN([](MVC_STREAM_ID, rtc::ByteSpan, uint32_t) { return ZOS_OK; }, false, other);
    Mvc_Close(other);
    Mvc_SndPlayStartX(wav, MVC_FILE_WAV, 0, 0, 0, 0);
    Mvc_SetSend(id, true);
    EXPECT_TRUE(runUntil([&] { return count >= 80; }));
    Mvc_Close(id);

    support::writeFile(runtime.folder / "push.aac", frames);
    EXPECT_TRUE(support::contains(decoded(runtime.folder / "push.aac"), otherSpeech));
}

} // namespace
