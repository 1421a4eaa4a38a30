#include "rtc/src/toolbox/BadLink.h"
#include "rtc/src/toolbox/Bits.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Digest.h"
#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/RateWindow.h"
#include "rtc/src/toolbox/SecureRandom.h"
#include "rtc/src/toolbox/Sequence.h"
#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/toolbox/SourceAddress.h"
#include "tests/support/ExpectedExceptions.h"
#include "tests/support/OwnNetwork.h"
#include "tests/support/Program.h"

#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>

using namespace rtc;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

TEST(Bytes, AreWrittenAndReadInBothOrders) {
    for (const auto& [order, hex] :
         {std::pair(ByteOrder::Big, "0102030405060708090a"), std::pair(ByteOrder::Little, "0103020605040a090807")}) {
        Bytes bytes;
        ByteWriter(bytes, order).u8(1).u16(0x0203).u24(0x040506).u32(0x0708090a);
        EXPECT_EQ(toHex(bytes), hex);
        ByteReader in(bytes, order);
        EXPECT_THAT((std::vector<uint32_t>{in.u8(), in.u16(), in.u24(), in.u32()}),
                    ElementsAre(1, 0x0203, 0x040506, 0x0708090a));
        EXPECT_TRUE(in.ok() && in.atEnd());
    }
}

TEST(Bytes, NothingIsReadOrWrittenOnceTheEndWasPassed) {
    std::array<uint8_t, 3> buffer{9, 9, 9};
    ByteWriter out(buffer);
    EXPECT_FALSE(out.u16(0x0102).u16(0x0304).u8(5).ok());
    EXPECT_THAT(buffer, ElementsAre(1, 2, 9));

    ByteReader in(buffer);
    EXPECT_EQ(in.u32(), 0u);
    EXPECT_EQ(in.u8(), 0);
    EXPECT_FALSE(in.ok());
}

TEST(Bits, FieldsCrossBytesAndGolombCodesAreBounded) {
    Bytes bytes;
    BitWriter(bytes).bits(0b101, 3).bits(0b0001000, 7).bits(0b00101, 5).flag(true).bits(0, 32).bits(0xff, 8);
    BitReader in(bytes);
    EXPECT_EQ(in.bits(3), 5u);
    EXPECT_EQ(in.golomb(), 7u);
    EXPECT_EQ(in.signedGolomb(), -2);
    EXPECT_EQ(in.golomb(), 0u);
    EXPECT_TRUE(in.ok());
    EXPECT_EQ(in.golomb(), 0u);
    EXPECT_FALSE(in.ok());
}

TEST(Sequence, UnwrapsForwardsAndBackwardsAcrossTheWrap) {
    EXPECT_TRUE(isNewer<uint16_t>(1, 65535));
    EXPECT_FALSE(isNewer<uint16_t>(65535, 1));
    Unwrapper<uint16_t> counter;
    EXPECT_THAT((std::vector{counter.unwrap(65534), counter.unwrap(1), counter.unwrap(65535), counter.unwrap(2)}),
                ElementsAre(65534, 65537, 65535, 65538));
}

TEST(RateWindow, FollowsTheRateAndForgets) {
    RateWindow window;
    auto now = 5000ms;
    const auto feed = [&](int amount, std::chrono::milliseconds span) {
        for (const auto end = now + span; now < end; now += 10ms)
            window.add(amount, now);
        return window.perSecond(now);
    };
    EXPECT_NEAR(feed(10, 300ms), 1000, 20);
    EXPECT_NEAR(feed(10, 2020ms), 1000, 20);
    EXPECT_NEAR(feed(30, 500ms), 2000, 40);
    EXPECT_EQ(window.perSecond(now + 1100ms), 0);
}

TEST(Text, ANumberIsTheWholeTextAndFits) {
    EXPECT_EQ(parseNumber<uint16_t>("65535"), 65535);
    for (const char* text : {"", "65536", "-1", "+1", " 1", "1 ", "1x", "4294967376"})
        EXPECT_EQ(parseNumber<uint16_t>(text), std::nullopt) << text;
}

TEST(Text, SplitsFormatsAndReadsHex) {
    EXPECT_THAT(split("a,,b,", ','), ElementsAre("a", "", "b", ""));
    EXPECT_EQ(formatText("%09000d", 7).size(), 9000u);
    EXPECT_EQ(fromHex("00fF"), Bytes({0, 255}));
    for (const char* text : {"0", "0g", "-1"})
        EXPECT_EQ(fromHex(text), std::nullopt) << text;
    EXPECT_EQ(toHex(sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
}

TEST(SecureRandom, DrawsFromTheWholeAlphabetAndDoesNotRepeat) {
    const std::string text = secureRandomText(300, "abc");
    EXPECT_EQ(std::set(text.begin(), text.end()), std::set({'a', 'b', 'c'}));
    EXPECT_NE(text, secureRandomText(300, "abc"));
}

TEST(Setting, TheHostsValueComesBeforeTheEnvironmentsAndTheFallback) {
    EXPECT_EQ(numberSetting("toolbox.some_port", 1), 1);
    setenv("MIROVO_TOOLBOX_SOME_PORT", "2", 1);
    setSetting("toolbox.some_port", "3");
    EXPECT_EQ(numberSetting("toolbox.some_port", 1), 3);
    setSetting("toolbox.some_port", std::nullopt);
    EXPECT_EQ(numberSetting("toolbox.some_port", 1), 2);
    unsetenv("MIROVO_TOOLBOX_SOME_PORT");
}

TEST(SourceAddress, IsKnownForAnAddressAndNotForAName) {
    EXPECT_EQ(sourceAddressFor("127.3.4.5"), "127.0.0.1");
    EXPECT_EQ(sourceAddressFor("localhost"), "");
    EXPECT_EQ(sourceAddressFor(""), "");
}

class OwnAddress : public support::OwnNetwork, public testing::Test {};

TEST_F(OwnAddress, AnotherOneFromTheSameIpv6NetworkLeavesOldConnectionsTheirWay) {
    if (!exists())
        GTEST_SKIP() << "this process may not have a network namespace";
    const std::string server = "2001:db8:9::1", first = "2001:db8::1", second = "2001:db8::2";
    const auto moveTo = [&](const std::string& address) {
        support::outputOf("ip address replace " + address +
                          "/64 dev eth0 nodad && "
                          "ip -6 route replace default dev eth0 src " +
                          address);
        return sourceAddressFor(server);
    };
    ASSERT_EQ(moveTo(first), first);
    EXPECT_TRUE(isStillSource(first, server));
    ASSERT_EQ(moveTo(second), second);
    EXPECT_TRUE(isStillSource(first, server));
    EXPECT_FALSE(isStillSource("2001:db8:0:1::1", server));
    EXPECT_FALSE(isStillSource("192.0.2.1", server));
    support::outputOf("ip address delete " + first + "/64 dev eth0");
    EXPECT_FALSE(isStillSource(first, server));
}

TEST(BadLink, DelaysQueuesDropsAndLoses) {
    std::minstd_rand random;
    BadLink link;
    const LinkConditions narrow{.delayMs = 30, .rate = 80'000, .queueMs = 150};
    constexpr size_t Datagram = 1000 - BadLink::HeaderBytes;
    EXPECT_EQ(link.arrivalMs(Datagram, 0, narrow, random), 130);
    EXPECT_EQ(link.arrivalMs(Datagram, 0, narrow, random), 230);
    EXPECT_EQ(link.arrivalMs(Datagram, 0, narrow, random), std::nullopt);
    EXPECT_EQ(link.arrivalMs(Datagram, 100, narrow, random), 330);
    EXPECT_EQ(link.arrivalMs(Datagram, 5010, {.stallMs = 150, .stallIntervalMs = 5000}, random), 5150);

    int lost = 0;
    for (int packet = 0; packet < 5000; ++packet)
        lost += !link.arrivalMs(Datagram, 6000, {.loss = 0.1}, random);
    EXPECT_NEAR(lost, 500, 60);
}

TEST(Guard, AnExceptionFailsTheTestUnlessItIsExpected) {
    const auto thrower = [] { throw std::runtime_error("boom"); };
    EXPECT_NONFATAL_FAILURE(guarded("tick", thrower), "tick exception:boom");
    const support::ExpectedExceptions expected;
    EXPECT_FALSE(guarded("tick", [] { throw 1; }));
    EXPECT_THAT(expected.lines(), ElementsAre("tick exception:unknown"));
}

} // namespace
