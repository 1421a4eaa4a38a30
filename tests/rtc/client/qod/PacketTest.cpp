#include "rtc/src/client/qod/QodcPacket.h"
#include "rtc/src/toolbox/Text.h"

#include <gmock/gmock.h>

using namespace rtc;
using namespace rtc::qod;

namespace {

Bytes bytes(std::string hex) {
    std::erase(hex, ' ');
    return fromHex(hex).value();
}

TEST(QodPacket, HasTwelveBytesBeforeItsPayload) {
    const Bytes packet = bytes("0102 72 85 0a0b0c0d fffe 0000 aabb");
    PacketBuffer buffer;
    const auto written = [&](const QodHeader& header, ByteSpan payload) {
        const ByteSpan all = writeQodPacket(header, payload, buffer);
        return Bytes(all.begin(), all.end());
    };
    EXPECT_EQ(written({0x0102, 7, PacketType::Camera, 0x85, 0x0a0b0c0d, 0xfffe}, bytes("aabb")), packet);
    const QodHeaderInfo header = ParseQodHeader(packet).value();
    EXPECT_EQ(written(header, ByteSpan(packet).last(header.payloadLength)), packet);

    EXPECT_EQ(ParseQodHeader(bytes("0001 01 00 00000000 0001 8001 aabb"))->payloadLength, 1u);
    for (const char* refused : {"0001 01 00 00000000 0001 00", "0001 09 00 00000000 0001 0000",
                                "0001 05 00 00000000 0001 0000", "0001 01 00 00000000 0001 8003 aabb"})
        EXPECT_FALSE(ParseQodHeader(bytes(refused))) << refused;
}

TEST(QodcPacket, ItemsAreWrittenAndReadByteForByte) {
    const ReportBlock block{25, 0x010203, 0x10001, 4, 0xa0b0c0d0, 6};
    const std::string blockHex = "19 010203 00010001 00000004 a0b0c0d0 00000006";
    const std::pair<QodcInfo, std::string> cases[] = {
        {{.senderReport = {{1, 2, 3}}, .bitrate = 150'000}, "01 0c 00000001 00000002 00000003  04 04 000249f0"},
        {{.senderReport = {{1, 2, 3}}, .reportBlock = block}, "01 20 80000001 00000002 00000003" + blockHex},
        {{.reportBlock = block}, "02 14" + blockHex},
        {{.keyFrameRequest = {{9, PacketType::Screen, 1}}}, "03 03 0009 31"},
        {{.wad = {{kWADVideo, 2, LayerRequest{9, {1, 2, 0, 15}, true}.encode()}}}, "07 09 0001 0002 0009 12 0f 80"},
        {{.wadAck = {{kWADSCREEN, 7}}}, "08 06 0002 0007 0000"},
        {{.nacks = {100, 101, 115, 116, 200, 65535, 0}}, "09 14 00644001 00740000 00c80000 ffff0000 00000000"},
        {{.appData = Bytes(272, 0xee)}, "0a fd10" + std::string(544, 'e')},
    };
    for (const auto& [info, items] : cases) {
        EXPECT_EQ(buildQodc(info), bytes("0000 05" + items)) << items;
        EXPECT_EQ(parseQodc(bytes("0000 05" + items)), info) << items;
    }
    EXPECT_FALSE(buildQodc({.wad = {{1, 0, Bytes(1020)}}}));
}

TEST(QodcPacket, ShortItemsAreSkippedAndABrokenOneSpoilsTheDatagram) {
    for (const char* items : {"", "04", "03 02 0009", "04 03 000001", "07 03 000100", "01 04 80000000", "05 01 00"})
        EXPECT_EQ(parseQodc(bytes(std::string("0000 05") + items)), QodcInfo()) << items;
    for (const char* items : {"04 04 00000001 04 04 00", "0a fc"})
        EXPECT_FALSE(parseQodc(bytes(std::string("0000 05") + items))) << items;
}

TEST(QodcPacket, MasksAreExpandedWithinBounds) {
    EXPECT_EQ(parseQodc(bytes("0000 05 08 0a 0001 ff10 0000 0002 8000"))->wadAck->seq, 3);
    std::string pairs;
    for (int pair = 0; pair < 20; ++pair)
        pairs += "fff8ffff";
    const auto nacks = parseQodc(bytes("0000 05 09 50" + pairs))->nacks;
    EXPECT_EQ(nacks.size(), 256u);
    EXPECT_EQ(nacks[16], 8);
}

} // namespace
