#include "rtc/media/devices/video/VideoSources.h"
#include "tests/rtc/media/devices/video/RecordingView.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

#include <thread>

namespace qivmme {
namespace {

struct Sink : VideoSourceSink {
    void onFrame(const I420Frame& frame) override { frames.push_back(frame); }
    void onCodedUnit(rtc::ByteSpan unit, int, int, MdlVideoCaptureEncoder& encoder) override {
        units.emplace_back(unit.begin(), unit.end());
        encoder.flags |= MdlVideoCaptureEncoder::KeyFrameWanted;
    }

    std::vector<I420Frame> frames;
    std::vector<rtc::Bytes> units;
};

TEST(I420Frame, AnEditLeavesTheCopiesAlone) {
    I420Frame frame = I420Frame::black(5, 3);
    const I420Frame copy = frame;
    frame.edit().y[0] = 200;
    EXPECT_EQ(copy.y()[0], 16);

    frame.rotation = 90;
    const I420Frame turned = frame.upright();
    EXPECT_EQ(std::tuple(turned.width(), turned.height(), turned.rotation, turned.y()[2]), std::tuple(3, 5, 0, 200));
}

TEST(VideoSources, FramesAndCodedUnitsReachTheSubscribersOfTheirName) {
    Sink first, second, other;
    const VideoSourceSubscription one("film", first), another("screen", other);
    auto two = std::make_optional<VideoSourceSubscription>("film", second);

    const rtc::Bytes picture(4 * 2 * 3 / 2, 99);
    EXPECT_EQ(Mdl_VideoCaptureInput("film", 2, 270, 180, 4, 2, picture, nullptr), 0);
    EXPECT_NE(Mdl_VideoCaptureInput("film", 0, 0, 0, 4, 4, picture, nullptr), 0);
    two.reset();
    MdlVideoCaptureEncoder encoder{.flags = 2};
    EXPECT_EQ(Mdl_VideoCaptureInput("film", 0, 0, 0, 4, 2, picture, &encoder), 0);
    MdlVideoCaptureEncoder tooLong{.flags = 13};
    EXPECT_NE(Mdl_VideoCaptureInput("film", 0, 0, 0, 4, 2, picture, &tooLong), 0);

    ASSERT_EQ(first.frames.size(), 1U);
    EXPECT_EQ(std::pair(first.frames[0].rotation, first.frames[0].backCamera), std::pair(90, true));
    EXPECT_EQ(first.units, std::vector<rtc::Bytes>(1, {99, 99}));
    EXPECT_TRUE(encoder.flags & MdlVideoCaptureEncoder::KeyFrameWanted);
    EXPECT_EQ(std::pair(second.frames.size(), second.units.size()), std::pair(1UL, 0UL));
    EXPECT_TRUE(other.frames.empty());
    EXPECT_FALSE(VideoSourceSubscription(std::string(512, 'x'), other));
}

TEST(VideoRender, AViewShowsItsTopRenderId) {
    RecordingView view("low");
    const auto widthAfterOneOfEach = [&] {
        renderFrame("high", I420Frame::black(2, 2));
        renderFrame("other", I420Frame::black(4, 2));
        renderFrame("low", I420Frame::black(6, 2));
        return view.shown().width();
    };
    Mdl_VideoRenderAdd(&view, "high", 1, 1);
    EXPECT_EQ(widthAfterOneOfEach(), 2);
    Mdl_VideoRenderReplace(&view, "high", "other");
    EXPECT_EQ(widthAfterOneOfEach(), 4);
    Mdl_VideoRenderRemove(&view, "other");
    EXPECT_EQ(widthAfterOneOfEach(), 6);
    Mdl_VideoRenderRemove(&view, "low");
    EXPECT_EQ(widthAfterOneOfEach(), 0);

    Mdl_VideoRenderStop(&view);
    EXPECT_NE(Mdl_VideoRenderAdd(&view, "low", 0, 1), 0);
}

TEST(VideoRender, ViewsAndSubscribersMayGoWhileFramesArrive) {
    const std::jthread source([](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            inputFrame("busy", I420Frame::black(2, 2));
            std::this_thread::yield();
        }
    });
    for (int round = 0; round < 30; ++round) {
        const auto sink = std::make_unique<Sink>();
        const VideoSourceSubscription subscription("busy", *sink);
        const auto view = std::make_unique<RecordingView>("busy");
        ASSERT_TRUE(support::eventually([&] { return !!view->shown(); }));
    }
}

} // namespace
} // namespace qivmme
