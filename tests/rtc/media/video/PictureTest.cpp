#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/picture/Compositor.h"
#include "rtc/media/video/picture/Enhancement.h"
#include "rtc/media/video/picture/PictureFile.h"
#include "rtc/media/video/send/LayerPlan.h"
#include "tests/rtc/media/video/support/VideoSamples.h"
#include "tests/support/TempDir.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

namespace qivmme {
namespace {

using namespace support;

/// What a picture of flat sources shows at some points: a source's id, or '.' for the grey ground.
std::string sourcesAt(const I420Frame& picture, const std::vector<std::pair<int, int>>& points) {
    std::string found;
    for (const auto& [x, y] : points) {
        const uint8_t luma = picture.y()[y * picture.strideY() + x];
        found += luma == 128 ? '.' : static_cast<char>('0' + luma);
    }
    return found;
}

void show(Compositor& compositor, int id, bool main, int width = 64, int height = 36) {
    compositor.ConnectSource(id, main);
    compositor.put(id, flatPicture(width, height, static_cast<uint8_t>(id)));
}

TEST(Compositor, TheGridCentresItsLastRowAndHoldsSixteen) {
    Compositor compositor;
    compositor.configure(Compositor::FocusOnly, 640, 360);
    for (int id = 1; id <= 5; ++id)
        show(compositor, id, false);
    EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), {{49, 0}, {50, 0}, {230, 0}, {589, 179}, {590, 0}}), ".123.");
    EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), {{139, 180}, {140, 180}, {499, 359}, {500, 359}}), ".45.");

    for (int id = 6; id <= 20; ++id)
        show(compositor, id, false);
    const I420Frame full = compositor.MergeFrame(0);
    EXPECT_EQ(std::set(full.y(), full.u()).size(), 16u + 1);
    EXPECT_GT(compositor.MergeFrame(0).captureTimeMs, full.captureTimeMs);
}

TEST(Compositor, EachLayoutPlacesItsTilesByTheFocus) {
    const std::vector<std::pair<int, int>> points{{10, 10}, {320, 180}, {60, 330}, {120, 330}, {610, 330}};
    for (const auto& [layout, expected] :
         {std::pair(Compositor::FocusOnly, "99999"), std::pair(Compositor::Strip, ".912."),
          std::pair(Compositor::PictureInPicture, "99991")}) {
        Compositor compositor;
        compositor.configure(layout, 640, 360);
        show(compositor, 1, false);
        show(compositor, 2, false);
        show(compositor, 9, true);
        show(compositor, 8, true);
        EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), points), expected);
        show(compositor, 9, true);
        EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), points), expected) << "a new focus doesn't wipe out a tile";
        show(compositor, 9, true, 36, 64);
        EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), {{100, 100}, {320, 100}}), ".9");
        compositor.DisconnectSource(9);
        EXPECT_EQ(sourcesAt(compositor.MergeFrame(0), {{100, 180}, {540, 180}, {320, 10}}), "12.");
    }
}

TEST(Enhancement, BrightnessFollowsItsGammaCurveAndLeavesTheSourceAlone) {
    for (const auto& [luma, expected] : {std::pair(20, 153), {60, 123}, {100, 100}, {180, 157}, {220, 183}}) {
        const I420Frame source = flatPicture(64, 64, static_cast<uint8_t>(luma));
        I420Frame frame = source;
        frame.edit().u[0] = 138;
        BrightnessEnhancer().apply(frame);
        EXPECT_EQ(frame.y()[0], expected);
        EXPECT_EQ(frame.u()[0], luma == 20 ? 148 : luma == 60 ? 143 : 138) << luma;
        EXPECT_EQ(source.y()[0], luma);
    }
}

TEST(Enhancement, ContrastStretchesAwayFromTheMean) {
    I420Frame frame = flatPicture(64, 64, 100);
    std::fill_n(frame.edit().y, 64 * 32, 160);
    enhanceContrast(frame);
    EXPECT_EQ(frame.y()[0], 168);
    EXPECT_EQ(frame.y()[64 * 63], 93);
}

TEST(LayerPlan, TheAdaptiveAspectNeverEnlargesTheSource) {
    struct Case {
        int width;
        int height;
        float aspect;
        const char* layers;
    };
    for (const Case& each :
         {Case{640, 480, 0, "160x90 320x180 640x360 "}, Case{1280, 720, 1, "120x120 240x240 480x480 "},
          Case{480, 640, 0, "120x64 240x136 480x272 "}, Case{480, 640, -1, "104x136 208x272 416x552 "},
          Case{352, 288, 0, "160x88 320x176 "}, Case{100, 100, -1, "48x48 96x96 "}}) {
        std::string layers;
        for (const SpatialLayer& layer :
             fittedToSource(configuredLayers(roomCodec()), each.width, each.height, each.aspect))
            layers += std::to_string(layer.width) + "x" + std::to_string(layer.height) + " ";
        EXPECT_EQ(layers, each.layers);
    }
}

TEST(Encoder, ItsQuantiserRisesAsItsRateFalls) {
    const Portrait portrait("Ann", 320, 180);
    for (const auto& [codec, finest, coarsest] :
         {std::tuple(VideoCodecType::H264, 10, 51), {VideoCodecType::Vp8, 1, 63}}) {
        SCOPED_TRACE(int(codec));
        const auto encoder = codingOf(codec)->makeEncoder({320, 180}, {1'000'000, 30});
        std::vector<int> qps;
        for (int i = 0; i < 96; ++i) {
            encoder->setRates({i < 48 ? 1'000'000u : 30'000u, 30});
            I420Frame picture = grainy(portrait.repeatableFrameAt(i / 30.0), unsigned(i));
            picture.captureTimeMs = i * 1000 / 30;
            qps.push_back(encoder->encode(picture, false).value().qp);
        }
        EXPECT_GE(std::ranges::min(qps), finest);
        EXPECT_LE(std::ranges::max(qps), coarsest);
        const auto meanOfEightBefore = [&](int end) {
            return std::accumulate(qps.begin() + end - 8, qps.begin() + end, 0) / 8;
        };
        EXPECT_LT(meanOfEightBefore(48) + 3, meanOfEightBefore(96));
    }
}

TEST(PictureFile, FfmpegReadsOursAndWeReadItsAndNoneThatIsCut) {
    const TempDir folder;
    const I420Frame picture = Portrait("Ann", 162, 90).repeatableFrameAt(0);
    for (const auto& [type, name] : {std::pair(PictureFileType::Jpeg, "jpg"), std::pair(PictureFileType::Bmp, "bmp")}) {
        const std::string ours = folder / "ours." + name;
        const std::string theirs = folder / "theirs." + name;
        ASSERT_TRUE(writePicture(picture, ours, type));
        ASSERT_EQ(std::system(("ffmpeg -nostdin -v error -i " + ours + " -q:v 2 " + theirs).c_str()), 0);
        EXPECT_GT(psnr(readPicture(theirs, type), picture), 30) << name;
        std::filesystem::resize_file(theirs, std::filesystem::file_size(theirs) / 2);
        EXPECT_FALSE(readPicture(theirs, type)) << name;
        EXPECT_FALSE(writePicture(picture, folder / "no/folder", type));
    }
}

} // namespace
} // namespace qivmme
