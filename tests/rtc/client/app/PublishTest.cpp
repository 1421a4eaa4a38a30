// What a room pushes and records is received and read by ffmpeg.
#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "tests/rtc/client/app/LiveMeeting.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"

#include <gmock/gmock.h>
#include <netinet/in.h>

namespace {

using namespace testing;
using support::eventually;
using support::outputOf;

/// Takes connections on a free port, and never says a word.
struct SilentServer {
    SilentServer() {
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(descriptor, reinterpret_cast<sockaddr*>(&address), size), 0);
        listen(descriptor, 1);
        getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~SilentServer() { close(descriptor); }

    const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    int port = 0;
};

std::string urlOf(int port) {
    return "rtmp://127.0.0.1:" + std::to_string(port) + "/live/streamkey";
}

/// ffmpeg as an RTMP server that writes the push to a file. It takes one connection, and then leaves the port to
/// others.
struct RtmpServer {
    RtmpServer(int port, std::string path)
        : file(std::move(path)), ffmpeg("ffmpeg -nostdin -v fatal -listen 1 -analyzeduration 100M -fpsprobesize 0 -i " +
                                        urlOf(port) + " -c copy -flush_packets 1 " + file) {
        // Trying whether it listens would use up its connection.
        const std::string listening = rtc::formatText("0100007F:%04X 00000000:0000 0A", port);
        EXPECT_TRUE(
            eventually([&] { return support::readFile("/proc/net/tcp").find(listening) != std::string::npos; }));
    }

    [[nodiscard]] bool getsData() const {
        return eventually([&] { return std::filesystem::exists(file); });
    }
    [[nodiscard]] bool ends() {
        return eventually([&] { return ffmpeg.exitCode().has_value(); });
    }

    const std::string file;
    support::Program ffmpeg;
};

struct Publish : Test {
    Publish() {
        meeting.begin();
        meeting.ann->SetVideoCapture("r", shifted.Id);
        Vyx_SubscribeVideo("r", "ann", 1, 6);
        EXPECT_TRUE(picture.sees(1));
        EXPECT_EQ(meeting.bob.SetDeliverParams("r", 0, 1), 0);
    }

    /// Lets the push run while Ann is heard, until the server has a second of pictures. Then stops it.
    void finishPush(RtmpServer& server) {
        ASSERT_TRUE(server.getsData());
        EXPECT_TRUE(meeting.hearsAnn() && meeting.hearsAnn());
        const std::string countPictures =
            "ffprobe -v quiet -select_streams v -show_packets " + server.file + " | grep pts= | wc -l";
        EXPECT_TRUE(eventually([&] { return std::stoi(outputOf(countPictures)) >= 24; }));
        EXPECT_THAT(Vyx_GetActorStatistics("r", urlOf(port)), HasSubstr("Video Deliver Sending Stats:"));
        meeting.bob.StopPush("r");
        EXPECT_TRUE(server.ends());
    }

    /// `watch` was started before the connection was made, so the film can't be much longer.
    void expectAnnsPush(const std::string& file, const rtc::Stopwatch& watch) {
        const double seconds = double(watch.elapsed()) / 1000;
        EXPECT_THAT(streamsOf(file), AllOf(HasSubstr("h264,640,360"), HasSubstr("aac,32000")));
        EXPECT_THAT(std::stod(outputOf("ffprobe -v error -show_entries format=duration -of csv=p=0 " + file)),
                    AllOf(Ge(2), Le(seconds + 1)));
        EXPECT_TRUE(showsAnn(file));
        EXPECT_TRUE(support::contains(soundOf(file), meeting.speech));
        EXPECT_THAT(meeting.errors(), IsEmpty());
    }

    static std::string streamsOf(const std::string& file) {
        return outputOf("ffprobe -v error -show_entries stream=codec_name,width,height,sample_rate -of csv=p=0 " +
                        file);
    }

    static bool showsAnn(const std::string& file) {
        constexpr size_t FrameSize = 640 * 360 * 3 / 2;
        const std::string frames = outputOf("ffmpeg -nostdin -v error -i " + file + " -r 2 -f rawvideo -");
        if (frames.size() < FrameSize)
            return false;
        const auto last = qivmme::I420Frame::copyOf(rtc::asBytes(frames).last(FrameSize), 640, 360);
        const std::vector<qivmme::FrameStamp> stamps = qivmme::FrameStamp::findAll(last);
        return stamps.size() == 1 && stamps[0].isOf("ann");
    }

    static support::Sound soundOf(const std::string& file) {
        outputOf("ffmpeg -nostdin -v quiet -y -i " + file + " " + file + ".wav");
        return support::readWav(file + ".wav");
    }

    support::LiveMeeting meeting;
    support::PictureCounter picture{"ann"};
    /// A tile shows the middle square of a picture, so the stamp is moved there.
    support::FilteredCamera shifted{[](qivmme::I420Frame& frame) { frame.paste(qivmme::I420Frame(frame), 100, 0); }};
    const int port = SilentServer().port;
};

TEST_F(Publish, APushArrivesWithPictureAndSound) {
    RtmpServer server(port, meeting.folder / "push.flv");
    const rtc::Stopwatch watch;
    EXPECT_EQ(meeting.bob.StartPush("r", urlOf(port)), 0);
    EXPECT_EQ(meeting.bob.StartPush("r", urlOf(port)), -1);
    finishPush(server);
    expectAnnsPush(server.file, watch);
    EXPECT_THAT(support::readFile(meeting.folder / "vyx_0.log"), Not(HasSubstr("streamkey")));
}

TEST_F(Publish, APushWhoseServerDiesBeginsAnewWithTheNext) {
    std::optional<RtmpServer> first(std::in_place, port, meeting.folder / "first.flv");
    meeting.bob.StartPush("r", urlOf(port));
    ASSERT_TRUE(first->getsData());
    RtmpServer second(port, meeting.folder / "second.flv");
    const rtc::Stopwatch watch;
    first.reset();
    finishPush(second);
    expectAnnsPush(second.file, watch);
    EXPECT_THAT(outputOf("ffprobe -v error -select_streams v -show_entries packet=flags -of csv=p=0 " + second.file),
                StartsWith("K"));
}

TEST_F(Publish, AServerThatDoesNotAnswerHoldsUpNothing) {
    const SilentServer server;
    meeting.bob.StartPush("r", urlOf(server.port));
    int connection = -1;
    ASSERT_TRUE(eventually([&] { return (connection = accept(server.descriptor, nullptr, nullptr)) >= 0; }));
    Vyx_SubscribeVideo("r", "ann", 0, 6);
    EXPECT_TRUE(picture.sees(3, 160, 160));
    meeting.request([] { Vyx_Leave("r"); });
    close(connection);
}

TEST_F(Publish, ARecordingHoldsPictureAndSound) {
    const std::string film = meeting.folder / "meeting.mp4";
    ASSERT_EQ(meeting.bob.StartRecord("r", film, true, true), 0);
    ASSERT_TRUE(eventually([&] { return std::filesystem::exists(film); }));
    EXPECT_TRUE(meeting.hearsAnn() && meeting.hearsAnn() && picture.sees(10));
    meeting.bob.StopRecord("r");
    EXPECT_THAT(streamsOf(film), AllOf(HasSubstr("h264,640,360"), HasSubstr("aac,")));
    EXPECT_TRUE(showsAnn(film));
    EXPECT_TRUE(support::contains(soundOf(film), meeting.speech));
}

TEST_F(Publish, ARecordingOfSoundAloneEndsWithTheRoom) {
    const std::string file = meeting.folder / "meeting.aac";
    ASSERT_EQ(meeting.bob.StartRecord("r", file, true, false), 0);
    ASSERT_TRUE(eventually([&] { return std::filesystem::exists(file); }));
    EXPECT_TRUE(meeting.hearsAnn() && meeting.hearsAnn());
    meeting.request([] { Vyx_Leave("r"); });
    const uintmax_t size = std::filesystem::file_size(file);
    EXPECT_TRUE(support::contains(soundOf(file), meeting.speech));
    EXPECT_EQ(std::filesystem::file_size(file), size);
}

} // namespace
