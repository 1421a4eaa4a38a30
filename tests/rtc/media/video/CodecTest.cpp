#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "tests/rtc/media/video/support/VideoSamples.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

#include <gtest/gtest.h>

namespace qivmme {
namespace {

using namespace support;

constexpr uint32_t PictureCount = 12;

I420Frame numberedPicture(uint32_t number) {
    I420Frame picture = flatPicture(320, 240, 200);
    FrameStamp{.timeMs = number}.draw(picture, 40, 40, 8);
    return picture;
}

/// The numbered pictures as ffmpeg encodes them with these options, frame by frame.
std::vector<std::string> encodedByFfmpeg(const std::string& options) {
    const TempDir folder;
    std::string pictures;
    for (uint32_t number = 0; number < PictureCount; ++number)
        pictures += rtc::asText(numberedPicture(number).bytes());
    writeFile(folder / "pictures.yuv", pictures);
    outputOf("ffmpeg -nostdin -v fatal -f rawvideo -s 320x240 -r 30 -i " + folder / "pictures.yuv" + " -c:v " +
             options + " -f image2 -start_number 0 " + folder / "%d.frame");
    std::vector<std::string> frames;
    for (uint32_t number = 0; number < PictureCount; ++number)
        frames.push_back(readFile(folder / (std::to_string(number) + ".frame")));
    return frames;
}

TEST(Decoder, EachFrameGivesItsOwnPictureAtOnce) {
    struct Case {
        VideoCodecType codec;
        const char* ffmpegOptions;
    };
    for (const auto& [codec, options] : {Case{VideoCodecType::H264, "libx264 -tune zerolatency -profile:v baseline"},
                                         {VideoCodecType::H264, "libx264 -tune zerolatency -profile:v main"},
                                         {VideoCodecType::H264, "libx264 -tune zerolatency -profile:v high"},
                                         {VideoCodecType::H263, "h263 -qscale:v 4 -vf pad=352:288"}}) {
        SCOPED_TRACE(options);
        const auto decoder = codingOf(codec)->makeDecoder();
        uint32_t number = 0;
        for (const std::string& frame : encodedByFfmpeg(options)) {
            const auto picture = decoder->decode(rtc::asBytes(frame));
            ASSERT_TRUE(picture && *picture) << number;
            EXPECT_EQ(FrameStamp::findAll(*picture), std::vector{FrameStamp{.timeMs = number++}});
        }
    }
}

} // namespace
} // namespace qivmme
