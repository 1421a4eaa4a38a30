#include "rtc/media/rtp/extension/ExtensionWriter.h"

#include <gtest/gtest.h>

namespace qivmme::rtp {
namespace {

using rtc::Bytes;
using enum ExtensionType;

class ExtensionTest : public testing::Test {
protected:
    Bytes block(bool marker, PacketElements elements = {}, int64_t nowMs = 0) {
        Bytes bytes;
        const size_t length = writer.BuildHeaderExtensionBlock(bytes, marker, elements, nowMs);
        EXPECT_EQ(length, bytes.size());
        EXPECT_LE(length, writer.maxBlockLength());
        return bytes;
    }

    /// Of the application item in the next packet; -1 for none.
    int subtype(bool marker, bool sendNowPermitted = false) {
        const Bytes bytes = block(marker, {.sendNowPermitted = sendNowPermitted});
        return bytes.empty() ? -1 : bytes[5];
    }

    ExtensionWriter writer;
};

TEST_F(ExtensionTest, ElementsStandInTheOrderOfTheirIdsAndAreReadBack) {
    EXPECT_EQ(block(true), Bytes{});
    writer.map().add(PictureId, 7);
    EXPECT_EQ(block(true), Bytes{});
    EXPECT_EQ(block(false, {.pictureId = 0x1234}), (Bytes{0xBE, 0xDE, 0, 1, 0x71, 0x12, 0x34, 0}));

    writer.map().add(ExtensionType::Orientation, 13);
    writer.map().add(ApplicationData, 9);
    writer.map().add(ExtensionType::AudioArs, 3);
    writer.map().add(TransmissionOffset, 1);
    EXPECT_FALSE(writer.map().add(AudioLevel, 1));
    EXPECT_FALSE(writer.map().add(AudioLevel, 15));
    writer.setTransmissionOffset(static_cast<uint32_t>(-2));
    writer.setAudioArs({64'400, 9});
    writer.SetEncodeRotateAngle({3, true});
    writer.SetRTPApplicationSpecificData(5, rtc::asBytes("ab"), 1, false);
    const Bytes bytes = block(true);
    EXPECT_EQ(bytes,
              (Bytes{0xBE, 0xDE, 0, 4, 0x12, 0xFF, 0xFF, 0xFE, 0x32, 0, 64, 9, 0x92, 5, 'a', 'b', 0xD0, 11, 0, 0}));
    EXPECT_EQ(ParseHeaderExtensionElements(writer.map(), rtc::ByteSpan(bytes).subspan(4)),
              (ExtensionValues{-2, {{3, true}}, {{5, {'a', 'b'}}}, {{64'000, 9}}, {}}));
}

TEST_F(ExtensionTest, OrientationAndRateGoOutOnlyWhenDue) {
    writer.map().add(SecondOrientation, 1);
    writer.SetEncodeRotateAngle({1});
    EXPECT_TRUE(block(false, {.forceOrientation = true}).empty());
    EXPECT_FALSE(block(true).empty());
    EXPECT_TRUE(block(true).empty());
    EXPECT_FALSE(block(true, {.forceOrientation = true}).empty());

    writer.map().add(ExtensionType::AudioArs, 2);
    EXPECT_TRUE(block(false, {}, 1000).empty());
    writer.setAudioArs({24'000});
    EXPECT_FALSE(block(false, {}, 1000).empty());
    EXPECT_TRUE(block(false, {}, 1199).empty());
    EXPECT_FALSE(block(false, {}, 1200).empty());
}

TEST_F(ExtensionTest, ApplicationItemsTakeTurnsOncePerFrame) {
    writer.map().add(ApplicationData, 4);
    EXPECT_EQ(writer.SetRTPApplicationSpecificData(1, Bytes(16), 1, false), -1);
    writer.SetRTPApplicationSpecificData(5, Bytes(15), 2, false);
    writer.SetRTPApplicationSpecificData(200, {}, 1, false);
    writer.SetRTPApplicationSpecificData(3, {}, 9, false);
    EXPECT_EQ(subtype(false), -1);
    EXPECT_EQ(subtype(true), 200) << "subtypes are ordered as signed bytes";
    writer.SetRTPApplicationSpecificData(3, {}, 0, false);
    EXPECT_EQ(subtype(false), 5);
    EXPECT_EQ(subtype(false), -1);

    writer.SetRTPApplicationSpecificData(7, {}, 1, true);
    EXPECT_EQ(subtype(true), -1) << "a send-now item holds the others back";
    EXPECT_EQ(subtype(false, true), 7);
    EXPECT_EQ(subtype(false), 5);
    EXPECT_EQ(subtype(true), -1);
}

TEST(ExtensionParser, StopsAtABadElementAndKeepsWhatCameBefore) {
    ExtensionMap map;
    map.add(PictureId, 1);
    map.add(ExtensionType::Orientation, 2);
    map.add(ApplicationData, 3);
    map.add(AudioLevel, 4);
    const std::vector<std::pair<Bytes, bool>> middles{
        {{0, 0}, true},     {{0x41, 1, 2}, true},  {{0xF0, 0}, false},
        {{0x50, 0}, false}, {{0x21, 1, 1}, false}, {{0x3F, 1}, false},
    };
    for (const auto& [middle, goesOn] : middles) {
        Bytes elements = middle;
        elements.insert(elements.begin(), {0x11, 0, 7});
        elements.insert(elements.end(), {0x20, 2});
        const ExtensionValues values = ParseHeaderExtensionElements(map, elements);
        EXPECT_EQ(values.pictureId, 7);
        EXPECT_EQ(values.orientation.has_value(), goesOn) << int{middle[0]};
        EXPECT_FALSE(values.application);
    }
}

} // namespace
} // namespace qivmme::rtp
