#include "tests/rtc/media/audio/rig/EchoRoom.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

class Files : public testing::Test, protected VoiceRig {
protected:
    Files() { writeWav(talkFile, talk); }

    VoEFile& file() { return engine().file(); }

    int playingChannel() {
        const int channel = engine().base().CreateChannel();
        engine().base().StartPlayout(channel);
        return channel;
    }

    Sound decodedByFfmpeg(const std::string& path) {
        outputOf("ffmpeg -v error -xerror -y -i '" + path + "' -ar 16000 -ac 1 '" + folder / "decoded.wav" + "'");
        return readWav(folder / "decoded.wav");
    }

    static std::string probe(const std::string& path, const std::string& entries) {
        return outputOf("ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=" + entries + " '" + path +
                        "'");
    }

    const TempDir folder;
    const Sound talk = speech(3.2);
    const std::string talkFile = folder / "talk.wav";
};

TEST_F(Files, FfmpegReadsEveryKindOfRecording) {
    const struct {
        const char* codec;
        const char* name;
        const char* entries;
        const char* probed;
    } cases[] = {
        {"AAC", "a.aac", "codec_name,sample_rate,nb_read_frames", "aac,32000,100\n"},
        {"opus", "a.opus", "codec_name,nb_read_frames", "opus,160\n"},
        {"AMR", "a.amr", "codec_name,nb_read_frames", "amr_nb,160\n"},
        {"AMR-WB", "b.amr", "codec_name,nb_read_frames", "amr_wb,160\n"},
        {"L16", "a.wav", "codec_name,sample_rate,duration_ts", "pcm_s16le,16000,51200\n"},
        {"PCMU", "b.wav", "codec_name,sample_rate,duration_ts", "pcm_mulaw,8000,25600\n"},
        {"PCMA", "c.wav", "codec_name,sample_rate,duration_ts", "pcm_alaw,8000,25600\n"},
    };
    receiver(sender(listed("L16")));
    for (const auto& [codec, name, entries, probed] : cases) {
        SCOPED_TRACE(codec);
        ASSERT_EQ(file().StartRecordingPlayout(AllChannels, folder / name, listed(codec)), 0);
        speak(talk);
        std::filesystem::copy_file(folder / name, folder / "killed", std::filesystem::copy_options::overwrite_existing);
        ASSERT_EQ(file().StopRecordingPlayout(AllChannels), 0);
        EXPECT_EQ(probe(folder / name, entries), probed);
        EXPECT_GT(likeness(decodedByFfmpeg(folder / "killed"), talk), 0.8);
    }
}

TEST_F(Files, PlaysWhatFfmpegWrites) {
    const struct {
        const char* options;
        SoundFileFormat format;
    } cases[] = {
        {"-f wav -ar 44100 -ac 2", SoundFileFormat::Wav},
        {"-f wav -ar 48000 -c pcm_s24le", SoundFileFormat::Wav},
        {"-f wav -c pcm_f32le", SoundFileFormat::Wav},
        {"-f wav -ar 11025 -c pcm_u8", SoundFileFormat::Wav},
        {"-f wav -ar 8000 -c pcm_alaw", SoundFileFormat::Wav},
        {"-f s16le", SoundFileFormat::Pcm16kHz},
        {"-f ogg -ac 2 -c libopus -b:a 160k", SoundFileFormat::Compressed},
    };
    const int channel = playingChannel();
    for (const auto& [options, format] : cases) {
        SCOPED_TRACE(options);
        outputOf("ffmpeg -v error -y -i '" + talkFile + "' " + options + " '" + folder / "made" + "'");
        ASSERT_EQ(file().StartPlayingFileLocally(channel, folder / "made", false, format), 0);
        const Sound played = wait(3.3);
        EXPECT_GT(likeness(played, talk), 0.9);
        EXPECT_NEAR(levelDb(played), levelDb(talk), 3.5);
        EXPECT_EQ(file().IsPlayingFileLocally(channel), 0);
    }
}

// Nobody here can code iLBC, but any frame whose last bit is 0 is a valid one.
TEST_F(Files, PlaysIlbcAsFfmpegDoes) {
    std::minstd_rand random;
    for (const auto& [magic, frameLength] : {std::pair("#!iLBC20\n", 38), {"#!iLBC30\n", 50}}) {
        SCOPED_TRACE(magic);
        std::string content = magic;
        for (int frame = 0; frame < 100; ++frame) {
            for (int byte = 0; byte < frameLength; ++byte)
                content += char(random());
            content.back() &= ~1;
        }
        writeFile(folder / "a.ilbc", content);
        const Sound expected = decodedByFfmpeg(folder / "a.ilbc");
        ASSERT_GT(levelDb(expected), -60);
        const int channel = playingChannel();
        ASSERT_EQ(file().StartPlayingFileLocally(channel, folder / "a.ilbc", false, SoundFileFormat::Compressed), 0);
        const Sound played = wait(double(expected.size()) / audio::SampleRate);
        EXPECT_GT(likeness(played, expected), 0.9);
        EXPECT_NEAR(levelDb(played), levelDb(expected), 1);
        engine().base().DeleteChannel(channel);
    }
}

TEST_F(Files, ConvertsThroughEveryFormat) {
    ASSERT_EQ(file().ConvertWAVToCompressed(talkFile, folder / "1.amr", listed("AMR")), 0);
    ASSERT_EQ(file().ConvertCompressedToPCM(folder / "1.amr", folder / "2.pcm"), 0);
    ASSERT_EQ(file().ConvertPCMToCompressed(folder / "2.pcm", folder / "3.amr", listed("AMR-WB")), 0);
    ASSERT_EQ(file().ConvertCompressedToWAV(folder / "3.amr", folder / "4.wav"), 0);
    ASSERT_EQ(file().ConvertWAVToPCM(folder / "4.wav", folder / "5.pcm"), 0);
    ASSERT_EQ(file().ConvertPCMToWAV(folder / "5.pcm", folder / "6.wav"), 0);
    EXPECT_GT(likeness(readWav(folder / "6.wav"), talk), 0.8);

    EXPECT_NE(file().ConvertWAVToPCM(talkFile, talkFile), 0);
    EXPECT_EQ(readWav(talkFile), talk);
    EXPECT_NE(file().ConvertWAVToPCM(talkFile, "/dev/full"), 0);
}

TEST_F(Files, RefusesWhatItCannotPlayOrWrite) {
    const int channel = playingChannel();
    writeFile(folder / "a.ilbc", "#!iLBC40\n" + std::string(500, 'x'));
    EXPECT_NE(file().StartPlayingFileLocally(channel, folder / "a.ilbc", false, SoundFileFormat::Compressed), 0);
    EXPECT_NE(file().StartPlayingFileLocally(channel, folder / "a.ilbc", false, SoundFileFormat::Wav), 0);
    EXPECT_NE(file().StartPlayingFileLocally(channel, folder / "none", false, SoundFileFormat::Pcm16kHz), 0);
    EXPECT_NE(file().StartRecordingMicrophone(folder / "no/folder", std::nullopt), 0);
    EXPECT_NE(file().StartRecordingMicrophone(folder / "a.g722", listed("G722")), 0);

    writeFile(folder / "empty", "");
    ASSERT_EQ(file().StartPlayingFileLocally(channel, folder / "empty", true, SoundFileFormat::Pcm16kHz), 0);
    wait(0.1);
    EXPECT_EQ(file().IsPlayingFileLocally(channel), 0) << "a loop of nothing ends";
}

TEST_F(Files, LoopsOverAPartAndReportsAnEndToALateObserver) {
    const int channel = playingChannel();
    ASSERT_EQ(file().StartPlayingFileLocally(channel, talkFile, true, SoundFileFormat::Wav, 1, 1000, 1255), 0);
    Sound twice;
    for (int round = 0; round < 2; ++round)
        audio::append(twice, SoundSpan(talk).subspan(1000 * audio::SamplesPerMs, 255 * audio::SamplesPerMs));
    EXPECT_EQ(wait(0.51), twice);

    struct : VoEFileObserver {
        void onFileEnded(int id) override { ended.push_back(id); }
        std::vector<int> ended;
    } observer;
    ASSERT_EQ(file().StartPlayingFileLocally(channel, talkFile, false, SoundFileFormat::Wav, 1, 0, 100), 0);
    wait(0.5);
    ASSERT_EQ(file().RegisterObserver(channel, observer), 0);
    wait(0.5);
    EXPECT_THAT(observer.ended, testing::ElementsAre(channel));
}

TEST_F(Files, AFileTakesTheMicrophonesPlaceOrJoinsIt) {
    const int from = sender(listed("L16"));
    receiver(from);
    writeWav(folder / "tone.wav", tone(1000, 1));
    for (const int target : {from, AllChannels}) {
        for (const bool mixes : {false, true}) {
            ASSERT_EQ(
                file().StartPlayingFileAsMicrophone(target, folder / "tone.wav", true, mixes, SoundFileFormat::Wav), 0);
            EXPECT_NEAR(shareAt(between(speak(tone(400, 1.5)), 0.2, 1.4), 1000), mixes ? 0.5 : 1, 0.02);
        }
        file().StopPlayingFileAsMicrophone(target);
        EXPECT_NEAR(shareAt(between(speak(tone(400, 1)), 0.2, 1), 400), 1, 0.02);
    }
}

// As a film's does that goes on while the microphone is lost for a moment.
TEST_F(Files, AFeedThatHasFallenBehindIsSoonInTimeAgain) {
    const auto feed = engine().externalMedia().OpenPlayoutFeed(AllChannels, audio::SampleRate);
    const Sound film = speech(8);
    constexpr size_t Missed = 6400;
    feed->write(SoundSpan(film).first(Missed));
    Sound heard(Missed);
    for (SoundSpan rest = SoundSpan(film).subspan(Missed); !rest.empty(); rest = rest.subspan(audio::FrameSamples)) {
        feed->write(rest.first(audio::FrameSamples));
        audio::append(heard, speak(Sound(audio::FrameSamples)));
    }
    EXPECT_NEAR(lagOf(between(heard, 4, 8), between(film, 4, 8)), 0, audio::SampleRate / 10);
}

TEST_F(Files, ACallsRecordingHoldsBothDirectionsAndEndsWithItsChannel) {
    const int channel = playingChannel();
    writeWav(folder / "tone.wav", tone(1000, 1));
    file().StartPlayingFileLocally(channel, folder / "tone.wav", false, SoundFileFormat::Wav);
    ASSERT_EQ(file().StartRecordingCall(channel, folder / "call.wav", listed("L16")), 0);
    speak(tone(400, 0.9));
    engine().base().DeleteChannel(channel);
    const Sound call = readWav(folder / "call.wav");
    EXPECT_EQ(call.size(), 14400u);
    EXPECT_NEAR(shareAt(call, 400), 0.5, 0.02);
    EXPECT_NEAR(shareAt(call, 1000), 0.5, 0.02);
}

TEST_F(Files, ADumpOfPacketsPlaysAgain) {
    const int from = sender(listed("opus"));
    ASSERT_EQ(engine().rtpRtcp().StartRTPDump(from, folder / "dump", RtpDirection::Sent), 0);
    speak(talk);
    engine().rtpRtcp().StopRTPDump(from, RtpDirection::Sent);
    ASSERT_EQ(file().StartPlayingRtpFile(playingChannel(), folder / "dump"), 0);
    EXPECT_GT(likeness(wait(3.2), talk), 0.8);
}

TEST_F(Files, APushedChannelHandsOverAacFramesOfTheMicrophoneAndAllOthers) {
    struct : qivmme::Transport, VoEFrameTransport {
        bool sendRtp(int, rtc::ByteSpan, uint32_t) override { return ++packets; }
        bool sendRtcp(int, rtc::ByteSpan) override { return ++packets; }
        bool sendFrame(int, rtc::ByteSpan frame, uint32_t timestamp) override {
            stream += rtc::asText(frame);
            times.push_back(timestamp);
            return true;
        }
        int packets = 0;
        std::string stream;
        std::vector<uint32_t> times;
    } server;
    AudioCodec aac = listed("AAC", 32);
    aac.format = "adts";
    const int push = sender(aac);
    engine().network().SetExternalTransport(push, server, &server);
    ASSERT_EQ(engine().base().SetPlayoutMixedChannelStatus(push, true), 0);
    file().StartPlayingFileLocally(playingChannel(), talkFile, false, SoundFileFormat::Wav);
    wait(3.2);
    const Sound host = speech(3.2, 1);
    speak(host);

    EXPECT_EQ(server.packets, 0);
    ASSERT_EQ(server.times.size(), 200u);
    EXPECT_EQ(server.times.back() - server.times.front(), 199u * 32 * 90);
    writeFile(folder / "pushed.aac", server.stream);
    const Sound pushed = decodedByFfmpeg(folder / "pushed.aac");
    EXPECT_GT(likeness(between(pushed, 0, 3), talk), 0.8);
    EXPECT_GT(likeness(between(pushed, 3.3, 6.3), host), 0.8);
}

TEST_F(Files, AConferenceSendsEachMemberTheOthers) {
    std::vector<int> members;
    for (const int hertz : {500, 1000, 2000}) {
        members.push_back(sender(listed("L16")));
        writeWav(folder / std::to_string(hertz), tone(hertz, 1, 4000));
        engine().base().StartPlayout(members.back());
        file().StartPlayingFileLocally(members.back(), folder / std::to_string(hertz), true, SoundFileFormat::Wav);
        engine().audioProcessing().SetConfStatus(members.back(), hertz != 2000);
    }
    ASSERT_EQ(file().StartRecordingPlayout(receiver(members[0]), folder / "heard.wav", listed("L16")), 0);
    wait(1);
    EXPECT_GT(shareAt(between(readWav(folder / "heard.wav"), 0.2, 0.7), 1000), 0.98);
}

} // namespace
