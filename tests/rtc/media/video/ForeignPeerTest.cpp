#include "tests/rtc/media/video/OnEngine.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

namespace qivmme {
namespace {

using namespace support;
using std::to_string;

/// A codec, and what other programs call it.
struct Foreign {
    VideoCodec codec;
    /// What its pictures have, which may be less than what was agreed.
    int width;
    int height;
    std::string_view format{};
    std::string_view ffmpeg;
    std::string_view gstreamer;
};

void PrintTo(const Foreign& foreign, std::ostream* out) {
    *out << foreign.codec.name;
}

/// A channel on sockets of its own, and a program that we didn't write at the other end.
class ForeignPeerTest : public OnEngine, public testing::WithParamInterface<Foreign> {
protected:
    ForeignPeerTest() {
        EXPECT_EQ(engine->network().SetLocalReceiver(station.channel, ownPort, ownPort + 1, "127.0.0.1"), 0);
        peerPort = freeUdpPortPair();
        // So that frames take many packets, and rows of blocks more than one.
        EXPECT_EQ(engine->network().SetMTU(station.channel, 400), 0);
        EXPECT_EQ(engine->network().SetSendDestination(station.channel, "127.0.0.1", peerPort, peerPort + 1), 0);
    }

    /// A peer that starts late, and doesn't ask, needs key frames.
    [[nodiscard]] bool filmWithKeyFrames(const std::function<bool()>& done) {
        int looks = 0;
        return film(station, [&] {
            if (++looks % 20 == 0)
                engine->codec().SendKeyFrame(station.channel);
            return done();
        });
    }

    static std::string from(int port) { return " udpsrc address=127.0.0.1 port=" + to_string(port); }
    static std::string to(int port) {
        return " ! udpsink sync=false async=false host=127.0.0.1 port=" + to_string(port);
    }

    static constexpr const char* Losses = " ! identity drop-probability=0.002";

    const TempDir folder;
    const std::string payloadType = to_string(GetParam().codec.payloadType);
    const std::string name = GetParam().codec.name;
    Station station{*engine, "camera", GetParam().codec};
    const uint16_t ownPort = freeUdpPortPair();
    uint16_t peerPort = 0;
};

TEST_P(ForeignPeerTest, FfmpegSeesUs) {
    const auto& [codec, width, height, format, ffmpegOptions, gstreamerElements] = GetParam();
    writeFile(folder / "call.sdp", "v=0\nc=IN IP4 127.0.0.1\nm=video " + to_string(peerPort) + " RTP/AVP " +
                                       payloadType + "\na=rtpmap:" + payloadType + " " + name + "/90000\n" +
                                       std::string(format));
    const std::string seen = folder / "seen.yuv";
    writeFile(seen, "");
    const Program ffmpeg("ffmpeg -nostdin -v fatal -y -analyzeduration 200k -protocol_whitelist file,udp,rtp -i " +
                         folder / "call.sdp" + " -fps_mode passthrough -frames:v 40 " + seen);

    const auto frameLength = size_t(width * height * 3 / 2);
    ASSERT_TRUE(filmWithKeyFrames([&] { return std::filesystem::file_size(seen) == 40 * frameLength; }));
    const std::string frames = readFile(seen);
    const auto frame = [&](size_t index) {
        return I420Frame::copyOf(rtc::asBytes(frames).subspan(index * frameLength, frameLength), width, height);
    };
    // It shows what comes before the first key frame as well.
    ASSERT_TRUE(shows(frame(20), "Ann") && shows(frame(39), "Ann"));
    EXPECT_NE(FrameStamp::findAll(frame(20)), FrameStamp::findAll(frame(39)));
}

TEST_P(ForeignPeerTest, WeSeeFfmpegThroughLosses) {
    const Portrait bob("Bob", 320, 180);
    std::string frames;
    for (int i = 0; i < 30; ++i)
        frames += rtc::asText(grainy(bob.frameAt(i / 30.0), unsigned(i)).bytes());
    writeFile(folder / "bob.yuv", frames);
    const uint16_t relay = freeUdpPortPair();
    const Program network("gst-launch-1.0 -q" + from(relay) + Losses + to(ownPort) + from(relay + 1) + to(ownPort + 1));
    const Program ffmpeg("ffmpeg -nostdin -v fatal -re -stream_loop -1 -f rawvideo -s 320x180 -r 30 -i " +
                         folder / "bob.yuv" + " -g 40 -c:v " + std::string(GetParam().ffmpeg) + " -payload_type " +
                         payloadType + " -f rtp rtp://127.0.0.1:" + to_string(relay) + " >/dev/null");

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

TEST_P(ForeignPeerTest, GStreamerSendsOurPictureBackThroughLossesAndReportsOnIt) {
    engine->rtpRtcp().SetKeyFrameRequestMethod(station.channel, KeyFrameRequestMethod::Pli);
    const std::string toOurRtcp = to(ownPort + 1);
    const Program gstreamer(
        "gst-launch-1.0 -q rtpbin name=in latency=20 rtp-profile=avpf rtpbin name=out rtp-profile=avpf" +
        from(peerPort) + " caps=application/x-rtp,media=video,clock-rate=90000,encoding-name=" + name +
        ",payload=" + payloadType + Losses + " ! in.recv_rtp_sink_0 in. ! " + std::string(GetParam().gstreamer) +
        " mtu=500 pt=" + payloadType + " ! queue ! out.send_rtp_sink_0 out.send_rtp_src_0" + Losses + to(ownPort) +
        from(peerPort + 1) + " ! tee name=rtcp ! queue ! in.recv_rtcp_sink_0 rtcp. ! queue ! out.recv_rtcp_sink_0" +
        " in.send_rtcp_src_0" + toOurRtcp + " out.send_rtcp_src_0" + toOurRtcp);

    // What it has lost spoils its own pictures until our next key frame.
    ASSERT_TRUE(filmWithKeyFrames([&] { return station.shownCount() > 45 && shows(station.shown(), "Ann"); }));
    VideoRtcpStatistics reported;
    ASSERT_TRUE(film(station, [&] {
        return engine->rtpRtcp().GetSentRTCPStatistics(station.channel, reported) == 0 && reported.rttMs > 0;
    })) << "a round trip is known only when it has read our sender report";
}

INSTANTIATE_TEST_SUITE_P(
    All, ForeignPeerTest,
    testing::Values(Foreign{plainCodec(640, 360, 600), 640, 360, "a=fmtp:121 packetization-mode=1\n",
                            "libx264 -profile:v baseline -tune zerolatency -slices 3 -crf 18",
                            "rtph264depay request-keyframe=true ! video/x-h264,stream-format=byte-stream,alignment=au"
                            " ! rtph264pay config-interval=-1"},
                    Foreign{vp8Codec(640, 360, 600), 640, 360, "", "libvpx -deadline realtime -b:v 1M",
                            "rtpvp8depay request-keyframe=true ! vp8dec ! vp8enc deadline=1"
                            " target-bitrate=600000 ! rtpvp8pay picture-id-mode=15-bit"},
                    Foreign{h263Codec(640, 480, 600), 352, 288, "",
                            "h263 -s 352x288 -qscale:v 4 -ps 900 -mb_info 900 -rtpflags rfc2190",
                            "rtph263depay ! rtph263pay"}),
    [](const auto& info) { return info.param.codec.name; });

} // namespace
} // namespace qivmme
