// A source whose video is coded already, such as a ".svc" file. No viewer here can ask for a key frame.
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/LayeredEncoder.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/video/OnEngine.h"

#include <atomic>

namespace qivmme {
namespace {

using namespace support;
using Description = MdlVideoCaptureEncoder;

struct Refusals final : ViEDecoderObserver {
    void onDecodeError(int, int) override { ++frames; }

    std::atomic<int> frames = 0;
};

class CodedSourceTest : public OnEngine {
protected:
    /// Between the two stands a room's server, which forwards the highest layer that is being sent.
    CodedSourceTest() {
        engine->codec().RegisterDecoderObserver(viewer.channel, refusals);
        engine->rtpRtcp().SetRTCPStatus(sender.channel, false);
        sender.sendTo([this](rtc::ByteSpan packet, uint32_t info) {
            if (const LayerInfo layer = LayerInfo::fromWord(info); layer.spatialLayer == layer.highestSpatialLayer)
                viewer.receive(packet);
        });
    }

    /// Runs the source until the viewer has shown a few pictures of Bob in that width.
    [[nodiscard]] bool showsBob(const std::string& source, int width) {
        const int before = viewer.shownCount();
        return eventually(
            [&] {
                const I420Frame shown = viewer.shown();
                return viewer.shownCount() >= before + 3 && shown.width() == width && shows(shown, "Bob");
            },
            [&] { feedBob(source); });
    }

    void feedBob(const std::string& source) {
        I420Frame picture = next(_bob);
        picture.captureTimeMs = rtc::monotonicMs();
        const bool keyFrame = std::exchange(_description.flags, 0) & Description::KeyFrameWanted;
        const auto frames =
            _encoder.encode(picture, {codingOf(VideoCodecType::H264Svc), configuredLayers(roomCodec(2)), 4}, keyFrame)
                .frames;
        for (const EncodedFrame& frame : frames) {
            for (const rtc::Bytes& unit : frame.units) {
                const bool endsLayer = &unit == &frame.units.back();
                const bool endsRecord = endsLayer || recordForEachUnit;
                const bool inLastRecord = &frame == &frames.back() && (endsLayer || !recordForEachUnit);
                _description.flags &= Description::KeyFrameWanted;
                _description.flags |= unit.size() | frame.layer.word() << 16 |
                                      (endsRecord ? Description::LastOfRecord : 0) |
                                      (inLastRecord ? Description::EndOfFrame : 0);
                Mdl_VideoCaptureInput(source, 0, 0, 0, 320, 180, unit, &_description);
            }
        }
    }

    bool recordForEachUnit = false;
    Refusals refusals;
    Station viewer{*engine, "viewer", roomCodec(2)};
    Station sender{*engine, "sender", roomCodec(2)};

private:
    const Portrait _bob{"Bob", 320, 180};
    LayeredEncoder _encoder;
    Description _description;
};

TEST_F(CodedSourceTest, ALayerBeginsWithAKeyFrameWhenItIsSwitchedOnOrBecomesTheHighest) {
    // The first levels are those of a layer that the source lacks.
    for (const auto& [levels, width] : {std::pair{0x0F0000u, 320}, {0x000Fu, 160}, {0x0F0Fu, 320}, {0x000Fu, 160}}) {
        engine->codec().SetEncoderSendLevel(sender.channel, false, levels);
        ASSERT_TRUE(showsBob("sender", width)) << std::hex << levels;
    }
    EXPECT_EQ(refusals.frames, 0);
}

TEST_F(CodedSourceTest, AFrameMayLieInSeveralRecords) {
    recordForEachUnit = true;
    EXPECT_TRUE(showsBob("sender", 320));
    EXPECT_EQ(refusals.frames, 0);
}

TEST_F(CodedSourceTest, ItTakesTheCamerasPlaceWhileItRunsAndGivesItBack) {
    int file = 0;
    ASSERT_EQ(engine->capture().AllocateCaptureDevice("file", file), 0);
    ASSERT_EQ(engine->capture().StartCapture(file, {}), 0);
    const auto connect = [&](int capture) {
        engine->capture().DisconnectCaptureDevice(sender.channel);
        engine->capture().ConnectCaptureDevice(capture, sender.channel);
    };
    const auto showsAnn = [&] { return film(sender, [&] { return shows(viewer.shown(), "Ann"); }); };

    ASSERT_TRUE(showsAnn());
    feedBob("file");
    connect(file);
    ASSERT_TRUE(showsBob("file", 320));
    connect(sender.capture);
    EXPECT_TRUE(showsAnn());
    EXPECT_EQ(refusals.frames, 0);
}

} // namespace
} // namespace qivmme
