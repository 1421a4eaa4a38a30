#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/codecs/h264/NalUnit.h"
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

/// Has ffmpeg encode the numbered pictures with these options, into a file or pattern in the folder.
void encodeByFfmpeg(const TempDir& folder, const std::string& options, const std::string& output) {
    std::string pictures;
    for (uint32_t number = 0; number < PictureCount; ++number)
        pictures += rtc::asText(numberedPicture(number).bytes());
    writeFile(folder / "pictures.yuv", pictures);
    outputOf("ffmpeg -nostdin -v fatal -f rawvideo -s 320x240 -r 25 -i " + folder / "pictures.yuv" + " -c:v " +
             options + " " + folder / output);
}

std::vector<std::string> framesByFfmpeg(const std::string& options) {
    const TempDir folder;
    encodeByFfmpeg(folder, options + " -f image2 -start_number 0", "%d.frame");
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
                                         {VideoCodecType::Vp8, "libvpx -deadline realtime"},
                                         {VideoCodecType::H263, "h263 -qscale:v 4 -vf pad=352:288"}}) {
        SCOPED_TRACE(options);
        const auto decoder = codingOf(codec)->makeDecoder();
        uint32_t number = 0;
        for (const std::string& frame : framesByFfmpeg(options)) {
            const auto picture = decoder->decode(rtc::asBytes(frame));
            ASSERT_TRUE(picture && *picture) << number;
            EXPECT_EQ(FrameStamp::findAll(*picture), std::vector{FrameStamp{.timeMs = number++}});
        }
    }
}

struct CodedPicture {
    std::vector<rtc::Bytes> units;
    rtc::Bytes frame;
    /// As a decoder shows it that has met no damage.
    I420Frame picture;
};

/// Two groups of a key frame and another one.
std::array<CodedPicture, 4> codedPictures(const Coding& coding, size_t maxUnitLength, bool parameterSetsOnce) {
    const Portrait portrait("Ann", 352, 288);
    const auto encoder = coding.makeEncoder({352, 288, coding.isLayered() ? 4 : 1, maxUnitLength}, {300'000, 15});
    const auto decoder = coding.makeDecoder();
    std::array<CodedPicture, 4> coded;
    for (int number = 0; auto& [units, frame, shown] : coded) {
        I420Frame picture = portrait.repeatableFrameAt(number);
        picture.captureTimeMs = number * 1000;
        units = encoder->encode(picture, number % 2 == 0).value().units;
        if (parameterSetsOnce && number > 0)
            std::erase_if(units, [](const auto& unit) { return !h264::isSlice(h264::nalType(unit[0])); });
        frame = coding.join(units);
        shown = decoder->decode(frame).value();
        ++number;
    }
    return coded;
}

TEST(Decoder, ADamagedFrameDoesNoHarmBeyondTheNextKeyFrame) {
    struct Case {
        VideoCodecType codec;
        size_t maxUnitLength;
        bool parameterSetsOnce;
    };
    for (const auto& [codec, maxUnitLength, parameterSetsOnce] : {Case{VideoCodecType::H264, 0, false},
                                                                  {VideoCodecType::H264, 500, false},
                                                                  {VideoCodecType::H264, 500, true},
                                                                  {VideoCodecType::H264Svc, 0, false},
                                                                  {VideoCodecType::Vp8, 0, false},
                                                                  {VideoCodecType::H263, 500, false}}) {
        const Coding& coding = *codingOf(codec);
        const auto coded = codedPictures(coding, maxUnitLength, parameterSetsOnce);
        const auto expectRecovery = [&](size_t damagedNumber, rtc::ByteSpan damaged) {
            SCOPED_TRACE(testing::Message() << "codec " << static_cast<int>(codec) << ", units of " << maxUnitLength
                                            << ", " << damaged.size() << " bytes of frame " << damagedNumber);
            const auto decoder = coding.makeDecoder();
            for (size_t number = 0; number < damagedNumber; ++number)
                decoder->decode(coded[number].frame);
            EXPECT_FALSE(decoder->decode(damaged));
            for (const CodedPicture& next : std::span(coded).last(2)) {
                const auto picture = decoder->decode(next.frame);
                ASSERT_TRUE(picture);
                EXPECT_TRUE(std::ranges::equal(picture->bytes(), next.picture.bytes()));
            }
        };
        for (const size_t number : {0, 1}) {
            const auto& [units, frame, _] = coded[number];
            expectRecovery(number, rtc::ByteSpan(frame).first(frame.size() * 7 / 8));
            if (maxUnitLength > 0)
                expectRecovery(number, coding.join({units.begin(), units.end() - 1}));
        }
        if (parameterSetsOnce) {
            std::vector units = coded[1].units;
            units[0][0] = static_cast<uint8_t>(h264::NalType::Sps);
            expectRecovery(1, coding.join(units));
        }
    }
}

TEST(Film, GivesAllPicturesThatAreSoundFromAnyPlaceOn) {
    const TempDir folder;
    encodeByFfmpeg(folder, "libx264 -g 1", "film.mp4");
    constexpr uint32_t Damaged = PictureCount - 3;
    std::istringstream packets(outputOf(
        "ffprobe -v error -select_streams v -show_entries packet=size,pos -of csv=p=0 " + folder / "film.mp4"));
    size_t size = 0;
    size_t position = 0;
    char comma = 0;
    for (uint32_t number = 0; number <= Damaged; ++number)
        packets >> size >> comma >> position;
    std::string film = readFile(folder / "film.mp4");
    film.replace(position, size, size, '\0');
    writeFile(folder / "film.mp4", film);

    const auto track = FilmPlugin::get()->openPictures(folder / "film.mp4");
    ASSERT_TRUE(track);
    for (const uint32_t first : {0, 5, 1, int(PictureCount) - 1}) {
        track->seek(first * 40);
        for (uint32_t number = first; number < PictureCount; ++number) {
            if (number == Damaged)
                continue;
            const auto picture = track->next();
            ASSERT_TRUE(picture) << number << " from " << first;
            EXPECT_EQ(picture->timeMs, number * 40);
            EXPECT_EQ(FrameStamp::findAll(I420Frame::copyOf(picture->i420, picture->width, picture->height)),
                      std::vector{FrameStamp{.timeMs = number}});
        }
        EXPECT_FALSE(track->next());
    }
}

TEST(Encoder, WhatHasMovedLeavesNothingBehind) {
    constexpr int Width = 320;
    constexpr int Height = 180;
    const Portrait portrait("Ann", Width, Height);
    for (const VideoCodecType type : {VideoCodecType::H264, VideoCodecType::Vp8}) {
        SCOPED_TRACE(static_cast<int>(type));
        const Coding& coding = *codingOf(type);
        const auto encoder = coding.makeEncoder({Width, Height}, {200'000, 15});
        const auto decoder = coding.makeDecoder();
        int strays = 0;
        for (int number = 0; number < 120; ++number) {
            I420Frame picture = portrait.repeatableFrameAt(number / 15.0);
            picture.captureTimeMs = number * 1000 / 15;
            const auto shown = decoder->decode(coding.join(encoder->encode(picture, false).value().units));
            ASSERT_TRUE(shown && *shown);
            // The first pictures have yet to sharpen.
            for (int pixel = 0; number > 30 && pixel < Width * Height; ++pixel)
                strays += std::abs(picture.y()[pixel] - shown->y()[pixel]) > 30;
        }
        EXPECT_LT(strays, 20);
    }
}

// What a forwarder passes on of a peer's stream with temporal layers, and what the network then takes away.
TEST(Vp8, AFrameIsWithheldOnlyIfItMayNeedALostOne) {
    constexpr uint8_t Key = 0;
    constexpr uint8_t Delta = 1;
    struct Frame {
        uint16_t sequence;
        rtc::Bytes payloadHead;
        uint8_t kind;
        bool canBeDecoded;
    };
    const auto layered = [](uint8_t pictureId, uint8_t base, uint8_t layer, bool synchronised = false) {
        return rtc::Bytes{0x90, 0xE0, pictureId, base, static_cast<uint8_t>(layer << 6 | synchronised << 5)};
    };
    const std::vector<std::vector<Frame>> streams{
        {{1, {0x10}, Delta, false}, {2, {0x10}, Key, true}, {3, {0x10}, Delta, true}, {5, {0x10}, Delta, false}},
        {{1, {0x90, 0x80, 126}, Key, true},
         {5, {0x90, 0x80, 127}, Delta, true},
         {9, {0x90, 0x80, 0}, Delta, true},
         {11, {0x90, 0x80, 2}, Delta, false}},
        {{1, {0x90, 0x80, 0xFF, 0xFF}, Key, true}, {5, {0x90, 0x80, 0x80, 0}, Delta, true}},
        {{1, layered(1, 255, 0), Key, true},
         {4, layered(4, 255, 1), Delta, false},
         {5, layered(5, 255, 1, true), Delta, true},
         {8, layered(8, 0, 0), Delta, true},
         {9, layered(12, 0, 2), Delta, true},
         {20, layered(20, 2, 0), Delta, false}},
    };
    for (const std::vector<Frame>& stream : streams) {
        const auto tracker = codingOf(VideoCodecType::Vp8)->makeTracker();
        for (const auto& [sequence, head, kind, canBeDecoded] : stream) {
            SCOPED_TRACE(testing::PrintToString(head));
            const ReceivedFrame frame{
                .data = {kind}, .firstSequence = sequence, .lastSequence = sequence, .payloadHead = head};
            EXPECT_EQ(tracker->canDecode(frame), canBeDecoded);
            if (canBeDecoded)
                tracker->onDecoded(frame);
        }
    }
}

} // namespace
} // namespace qivmme
