#include "tests/rtc/media/video/OnEngine.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

namespace qivmme {
namespace {

using namespace support;
using std::to_string;

/// A channel on sockets of its own, and a program that we didn't write at the other end.
class ForeignPeerTest : public OnEngine {
protected:
    ForeignPeerTest() {
        EXPECT_EQ(engine->network().SetLocalReceiver(station.channel, ownPort, ownPort + 1, "127.0.0.1"), 0);
        peerPort = freeUdpPortPair();
        EXPECT_EQ(engine->network().SetSendDestination(station.channel, "127.0.0.1", peerPort, peerPort + 1), 0);
    }

    /// A peer that starts late, and doesn't ask, needs key frames.
    [[nodiscard]] bool filmWithKeyFrames(const std::function<bool()>& done) {
        int looks = 0;
        return film(station, [&] {
            if (++looks % 50 == 0)
                engine->codec().SendKeyFrame(station.channel);
            return done();
        });
    }

    const TempDir folder;
    Station station{*engine, "camera", plainCodec(640, 360, 600)};
    const uint16_t ownPort = freeUdpPortPair();
    uint16_t peerPort = 0;
};

TEST_F(ForeignPeerTest, FfmpegSeesUs) {
    writeFile(folder / "call.sdp", "v=0\nc=IN IP4 127.0.0.1\nm=video " + to_string(peerPort) +
                                       " RTP/AVP 121\na=rtpmap:121 H264/90000\na=fmtp:121 packetization-mode=1\n");
    const std::string seen = folder / "seen.yuv";
    writeFile(seen, "");
    const Program ffmpeg("ffmpeg -nostdin -v fatal -y -analyzeduration 200k -protocol_whitelist file,udp,rtp -i " +
                         folder / "call.sdp" + " -fps_mode passthrough -frames:v 20 " + seen);

    constexpr size_t FrameLength = 640 * 360 * 3 / 2;
    ASSERT_TRUE(filmWithKeyFrames([&] { return std::filesystem::file_size(seen) == 20 * FrameLength; }));
    const std::string frames = readFile(seen);
    const auto frame = [&](size_t index) {
        return I420Frame::copyOf(rtc::asBytes(frames).subspan(index * FrameLength, FrameLength), 640, 360);
    };
    ASSERT_TRUE(shows(frame(0), "Ann") && shows(frame(19), "Ann"));
    EXPECT_NE(FrameStamp::findAll(frame(0)), FrameStamp::findAll(frame(19)));
}

TEST_F(ForeignPeerTest, WeSeeFfmpeg) {
    const Portrait bob("Bob", 320, 180);
    std::string frames;
    for (int i = 0; i < 30; ++i)
        frames += rtc::asText(grainy(bob.frameAt(i / 30.0), unsigned(i)).bytes());
    writeFile(folder / "bob.yuv", frames);
    const Program ffmpeg(
        "ffmpeg -nostdin -v fatal -re -stream_loop -1 -f rawvideo -s 320x180 -r 30 -i " + folder / "bob.yuv" +
        " -c:v libx264 -profile:v baseline -tune zerolatency -slices 3 -g 40 -crf 18 -payload_type 121 -f rtp " +
        "rtp://127.0.0.1:" + to_string(ownPort) + " >/dev/null");

    ASSERT_TRUE(eventually([&] { return station.shownCount() > 45; }));
    EXPECT_TRUE(shows(station.shown(), "Bob"));
    EXPECT_TRUE(eventually([&] {
        VideoDataCounters all;
        VideoDataCounters rtp;
        engine->rtpRtcp().GetTotalDataCounters(station.channel, all);
        engine->rtpRtcp().GetRTPStatistics(station.channel, rtp);
        return all.packetsReceived > rtp.packetsReceived;
    })) << "its sender reports are accepted";
}

TEST_F(ForeignPeerTest, GStreamerSendsOurPictureBackAndReportsOnIt) {
    const auto from = [&](int offset) { return " udpsrc address=127.0.0.1 port=" + to_string(peerPort + offset); };
    const auto to = [&](int offset) {
        return " ! udpsink sync=false async=false host=127.0.0.1 port=" + to_string(ownPort + offset);
    };
    const Program gstreamer(
        "gst-launch-1.0 -q rtpbin name=bin latency=20 rtp-profile=avpf" + from(0) +
        " caps=application/x-rtp,media=video,clock-rate=90000,encoding-name=H264,payload=121 ! bin.recv_rtp_sink_0" +
        " bin. ! rtph264depay ! video/x-h264,stream-format=byte-stream,alignment=au" +
        " ! rtph264pay pt=121 mtu=500 config-interval=-1 ! queue" + to(0) + from(1) +
        " ! bin.recv_rtcp_sink_0 bin.send_rtcp_src_0" + to(1));

    ASSERT_TRUE(filmWithKeyFrames([&] { return station.shownCount() > 20; }));
    EXPECT_TRUE(shows(station.shown(), "Ann"));
    VideoRtcpStatistics reported;
    ASSERT_TRUE(film(station, [&] {
        return engine->rtpRtcp().GetSentRTCPStatistics(station.channel, reported) == 0 && reported.rttMs > 0;
    })) << "a round trip is known only when it has read our sender report";
}

} // namespace
} // namespace qivmme
