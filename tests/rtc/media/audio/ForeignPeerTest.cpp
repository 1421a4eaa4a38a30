#include "rtc/media/api/VoiceEngine.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <gmock/gmock.h>

namespace {

using namespace qivmme;
using namespace support;

struct Case {
    AudioCodec codec;
    std::string caps;
    std::string encoder;
    std::string decoder;
};

/// Of a file that is still being written.
Sound lastSeconds(const std::string& path) {
    Sound sound = readWav(path);
    sound.erase(sound.begin(), sound.end() - std::min<ptrdiff_t>(std::ssize(sound), 3 * audio::SampleRate));
    return sound;
}

class GStreamer : public testing::TestWithParam<Case> {};

// Both send, both receive, and each reports on the other.
TEST_P(GStreamer, HoldsACallWithUs) {
    const Case& with = GetParam();
    const TempDir folder;
    const Sound ours = speech(5, 0);
    const Sound theirs = speech(90, 1);
    writeWav(folder / "ours.wav", ours);
    writeWav(folder / "theirs.wav", theirs);

    const auto engine = VoiceEngine::Create();
    engine->base().Init();
    const int channel = engine->base().CreateChannel();
    const uint16_t ourPort = freeUdpPortPair();
    ASSERT_EQ(engine->base().SetLocalReceiver(channel, ourPort, ourPort + 1, "127.0.0.1"), 0);
    const uint16_t theirPort = freeUdpPortPair();
    ASSERT_EQ(engine->base().SetSendDestination(channel, theirPort, "127.0.0.1", {}), 0);
    ASSERT_EQ(engine->codec().SetSendCodec(channel, with.codec), 0);
    engine->file().StartPlayingFileAsMicrophone(channel, folder / "ours.wav", true, false, SoundFileFormat::Wav);
    engine->file().StartRecordingPlayout(channel, folder / "we-heard.wav", AudioCodec{"L16", 0, 16000, 160});
    engine->base().StartReceive(channel);
    engine->base().StartPlayout(channel);
    engine->base().StartSend(channel);

    const auto source = [](int port) { return " udpsrc address=127.0.0.1 port=" + std::to_string(port); };
    const auto sink = [](int port) { return " udpsink host=127.0.0.1 async=false port=" + std::to_string(port); };
    Program peer("gst-launch-1.0 -q rtpbin name=rtp rtp-profile=avpf"
                 " filesrc location='" +
                 folder / "theirs.wav" + "' ! wavparse ! audioresample ! " + with.encoder +
                 " ! rtp.send_rtp_sink_0 rtp.send_rtp_src_0 !" + sink(ourPort) + " rtp.send_rtcp_src_0 !" +
                 sink(ourPort + 1) + " sync=false" + source(theirPort) + " caps=application/x-rtp,media=audio," +
                 with.caps + " ! rtp.recv_rtp_sink_0" + source(theirPort + 1) +
                 " ! rtp.recv_rtcp_sink_0"
                 " rtp. ! " +
                 with.decoder +
                 " ! audioconvert ! audioresample ! audio/x-raw,rate=16000,channels=1,format=S16LE"
                 " ! wavenc ! filesink async=false location='" +
                 folder / "they-heard.wav" + "'");
    const auto whileItRuns = [&](const std::function<bool()>& condition) {
        return eventually([&] { return peer.exitCode() || condition(); }) && !peer.exitCode();
    };

    EXPECT_TRUE(whileItRuns([&] {
        return contains(lastSeconds(folder / "we-heard.wav"), SoundSpan(theirs).first(25 * audio::SampleRate));
    }));
    EXPECT_TRUE(whileItRuns([&] { return contains(lastSeconds(folder / "they-heard.wav"), ours); }));
    // A round trip needs their report to quote ours; a place on their clock needs their sender report.
    VoiceRtcpStatistics report;
    EXPECT_TRUE(whileItRuns(
        [&] { return engine->rtpRtcp().GetSentRTCPStatistics(channel, report) == 0 && report.rttMs >= 0; }));
    PlayoutPosition position;
    EXPECT_TRUE(whileItRuns(
        [&] { return engine->videoSync().GetPlayoutPosition(channel, position) == 0 && position.senderNtpMs; }));
}

INSTANTIATE_TEST_SUITE_P(Codecs, GStreamer,
                         testing::Values(Case{{"opus", 116, 16000, 320, 1, 24000},
                                              "encoding-name=OPUS,clock-rate=48000,payload=116",
                                              "opusenc ! rtpopuspay pt=116",
                                              "rtpopusdepay ! opusdec"},
                                         Case{{"PCMU", 0, 8000, 160, 1, 64000},
                                              "encoding-name=PCMU,clock-rate=8000,payload=0",
                                              "mulawenc ! rtppcmupay max-ptime=30000000",
                                              "rtppcmudepay ! mulawdec"}),
                         [](const auto& info) { return info.param.codec.name; });

/// No program of others codes G.729, but these two unpack and decode it.
TEST(ForeignDecoder, UnderstandsOurG729) {
    const TempDir folder;
    const Sound ours = speech(5, 0);
    writeWav(folder / "ours.wav", ours);
    const auto engine = VoiceEngine::Create();
    engine->base().Init();
    const int channel = engine->base().CreateChannel();
    const uint16_t port = freeUdpPortPair();
    ASSERT_EQ(engine->base().SetSendDestination(channel, port, "127.0.0.1", {}), 0);
    ASSERT_EQ(engine->codec().SetSendCodec(channel, {"G729AB", 18, 8000, 480, 1, 8000}), 0);
    engine->file().StartPlayingFileAsMicrophone(channel, folder / "ours.wav", true, false, SoundFileFormat::Wav);
    engine->base().StartSend(channel);

    const Program peer("gst-launch-1.0 -q udpsrc address=127.0.0.1 port=" + std::to_string(port) +
                       " caps=application/x-rtp,media=audio,clock-rate=8000,encoding-name=G729,payload=18"
                       " ! rtpg729depay ! filesink buffer-mode=unbuffered location='" +
                       folder / "frames.g729" + "'");
    EXPECT_TRUE(eventually([&] {
        outputOf("touch '" + folder / "frames.g729" + "'; ffmpeg -v quiet -y -f g729 -i '" + folder / "frames.g729" +
                 "' '" + folder / "they-heard.wav" + "' || true");
        return contains(readWav(folder / "they-heard.wav"), ours);
    }));
}

} // namespace
