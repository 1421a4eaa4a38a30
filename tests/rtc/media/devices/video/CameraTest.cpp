#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/portrait/Grain.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/src/clock/Clock.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/rtc/media/devices/video/RecordingView.h"
#include "tests/rtc/media/devices/video/UsbCamera.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"
#include "tests/support/TempDir.h"

#include <gtest/gtest.h>
#include <numeric>

namespace qivmme {
namespace {

using support::eventually;

/// What ffmpeg makes of 640x480 pictures in I420.
std::string throughFfmpeg(const std::string& pictures, const std::string& output) {
    const support::TempDir folder;
    support::writeFile(folder / "in", pictures);
    const std::string command = "ffmpeg -v error -f rawvideo -pix_fmt yuv420p -s 640x480 -r 30 -i " + folder / "in" +
                                " " + output + " " + folder / "out";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return support::readFile(folder / "out");
}

bool shows(const RecordingView& view, std::string_view name) {
    const auto stamps = FrameStamp::findAll(view.shown());
    return stamps.size() == 1 && stamps[0].isOf(name);
}

/// Of a sample, on average. Pictures of another range or colour space differ by several.
double differenceBetween(const I420Frame& one, const I420Frame& other) {
    const auto distance = [](uint8_t a, uint8_t b) { return std::abs(a - b); };
    return double(std::transform_reduce(one.bytes().begin(), one.bytes().end(), other.bytes().begin(), int64_t{0},
                                        std::plus<>(), distance)) /
           double(one.bytes().size());
}

std::shared_ptr<UsbCamera> plugIn(uint32_t pixelFormat, const std::string& ffmpegFormat) {
    const I420Frame picture = Portrait("webcam", 640, 480).frameAt(0);
    auto driver = std::make_shared<UsbCamera>(pixelFormat,
                                              throughFfmpeg(std::string(rtc::asText(picture.bytes())), ffmpegFormat));
    V4l2System::replace(driver);
    rtc::setSetting("media.camera", "");
    return driver;
}

TEST(Camera, DeliversEachPixelFormatAtTheNearestSize) {
    const std::pair<uint32_t, std::string> formats[] = {{V4L2_PIX_FMT_YUYV, "-f rawvideo -pix_fmt yuyv422"},
                                                        {V4L2_PIX_FMT_YUV420, "-f rawvideo"},
                                                        {V4L2_PIX_FMT_MJPEG, "-f mjpeg -pix_fmt yuvj420p"}};
    for (const auto& [pixelFormat, ffmpegFormat] : formats) {
        const auto driver = plugIn(pixelFormat, ffmpegFormat);
        const RecordingView view(MdlVideoFrontCamera);
        ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 800, 600, 30), 0);
        EXPECT_TRUE(eventually([&] { return shows(view, "webcam"); })) << ffmpegFormat;
        Mdl_VideoCaptureStop(MdlVideoFrontCamera);
        EXPECT_EQ(view.shown().width(), 640);
        EXPECT_LT(differenceBetween(view.shown(), Portrait("webcam", 640, 480).frameAt(0)), 3) << ffmpegFormat;
        EXPECT_EQ(driver->held, 0);
    }
}

TEST(Camera, OneDeviceIsFrontAndBackAndReturnsAfterBeingPulledOut) {
    const auto driver = plugIn(V4L2_PIX_FMT_YUV420, "-f rawvideo");
    ASSERT_EQ(Mdl_VideoCameras().size(), 2U);
    RecordingView front(MdlVideoFrontCamera), back(MdlVideoBackCamera);
    ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 480, 30), 0);
    ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoBackCamera, 640, 480, 30), 0);
    ASSERT_TRUE(eventually([&] { return front.shown().mirrored && back.shown().backCamera; }));
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);

    driver->plugged = false;
    ASSERT_TRUE(eventually([&] { return driver->held == 0; }));
    EXPECT_TRUE(Mdl_VideoCameras().empty());
    EXPECT_NE(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 480, 30), 0);
    front.clearFrame();
    back.clearFrame();

    driver->plugged = true;
    EXPECT_TRUE(eventually([&] { return shows(back, "webcam"); }));
    Mdl_VideoCaptureStop(MdlVideoBackCamera);
    EXPECT_FALSE(front.shown());
    EXPECT_EQ(driver->held, 0);
}

TEST(Camera, OneThatHangsIsOpenedAnew) {
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    const auto driver = plugIn(V4L2_PIX_FMT_YUV420, "-f rawvideo");
    RecordingView view(MdlVideoFrontCamera);
    ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 480, 30), 0);
    ASSERT_TRUE(eventually([&] { return shows(view, "webcam"); }));
    driver->hanging = driver->streaming.load();
    clock.advance(std::chrono::seconds(5));
    ASSERT_TRUE(eventually([&] { return driver->streaming != driver->hanging; }));
    view.clearFrame();
    EXPECT_TRUE(eventually([&] { return shows(view, "webcam"); }));
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);
}

TEST(TestCamera, StampsItsNameAndTheTime) {
    rtc::setSetting("media.camera", "test:林晓");
    const RecordingView view(MdlVideoFrontCamera);
    const FrameStamp before = FrameStamp::now("");
    ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 1280, 720, 30), 0);
    ASSERT_TRUE(eventually([&] { return shows(view, "林晓"); }));
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);

    const FrameStamp stamp = FrameStamp::findAll(view.shown()).at(0);
    EXPECT_FALSE(stamp.isOf("林"));
    const int age = stamp.ageMs();
    EXPECT_LE(age, before.ageMs());
}

TEST(TestCamera, HasAWebcamsGrainIfWantedNewInEachPicture) {
    rtc::setSetting("media.camera", "test:Ann");
    rtc::setSetting("media.camera_grain", "true");
    RecordingView view(MdlVideoFrontCamera);
    ASSERT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 360, 30), 0);
    const auto nextPicture = [&] {
        view.clearFrame();
        EXPECT_TRUE(eventually([&] { return shows(view, "Ann"); }));
        return view.shown();
    };
    const I420Frame one = nextPicture();
    const I420Frame other = nextPicture();
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);
    rtc::setSetting("media.camera_grain", std::nullopt);

    // All that changes on the wall above her is the grain. Of two independent ones the variances add up.
    constexpr int WallPixels = 640 * 20;
    ASSERT_TRUE(one && other);
    const double squares = std::transform_reduce(one.y(), one.y() + WallPixels, other.y(), 0., std::plus<>(),
                                                 [](int a, int b) { return double((a - b) * (a - b)); });
    EXPECT_NEAR(std::sqrt(squares / WallPixels / 2), 2.6, 0.1);
}

TEST(TestCamera, StartsLaterWhenTheSystemHadNoThreadForIt) {
    rtc::setSetting("media.camera", "test:Ann");
    {
        const support::NoThreads exhausted;
        EXPECT_NE(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 480, 30), 0);
    }
    EXPECT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 480, 30), 0);
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);
}

TEST(FrameStamp, SurvivesGrainCompositionScalingAndCoding) {
    const Portrait large("large", 640, 480), small("small", 640, 480);
    Grain grain(640, 480);
    std::string pictures;
    std::vector<std::vector<FrameStamp>> stamps;
    for (int index = 0; index < 20; ++index) {
        I420Frame frame = large.frameAt(index / 30.0);
        I420Frame tile = small.frameAt(index / 30.0);
        grain.addTo(frame);
        grain.addTo(tile);
        stamps.push_back({FrameStamp::findAll(frame).at(0), FrameStamp::findAll(tile).at(0)});
        frame.paste(tile.filling(160, 90), 470, 330);
        pictures += rtc::asText(frame.bytes());
    }
    const std::string decoded =
        throughFfmpeg(pictures, "-c:v libx264 -qp 38 -f h264 - | ffmpeg -v error -f h264 -i - -f rawvideo");
    ASSERT_EQ(decoded.size(), pictures.size());
    const size_t size = decoded.size() / stamps.size();
    for (size_t index = 0; index < stamps.size(); ++index) {
        const auto frame = I420Frame::copyOf(rtc::asBytes(decoded).subspan(index * size, size), 640, 480);
        EXPECT_EQ(FrameStamp::findAll(frame), stamps[index]) << index;
    }
}

} // namespace
} // namespace qivmme
