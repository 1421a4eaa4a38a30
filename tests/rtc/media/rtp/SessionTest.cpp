#include "rtc/media/rtp/Session.h"
#include "rtc/media/rtp/ImpairedLink.h"
#include "rtc/media/rtp/Red.h"

#include <gtest/gtest.h>

namespace qivmme::rtp {
namespace {

using rtc::Bytes;

class SessionTest : public testing::Test {
protected:
    RtpPacket send(size_t length = 100) {
        nowMs += 20;
        return near.sender().send({Bytes(length, 7), 96, static_cast<uint32_t>(nowMs * 8)}, nowMs).packet;
    }

    std::optional<IncomingPacket> receive(const RtpPacket& packet, int delayMs = 0) {
        return far.receiver().receive(packet.bytes(), nowMs + delayMs);
    }

    Feedback answer() { return near.receiveRtcp(far.pollRtcp(nowMs).value(), nowMs).value(); }

    int64_t nowMs = 1'000'000;
    Session near{8000};
    Session far{8000};
};

TEST_F(SessionTest, BothEndsLearnLossJitterAndRoundTrip) {
    uint32_t leastLoss = 100, mostLoss = 0;
    for (int i = 1; i <= 70'001; ++i) {
        if (const RtpPacket packet = send(); i % 10 != 0)
            receive(packet, 40 + i % 2 * 10);
        if (const auto report = near.pollRtcp(nowMs))
            far.receiveRtcp(*report, nowMs + 40);
        if (const auto report = far.pollRtcp(nowMs + 50))
            near.receiveRtcp(*report, nowMs + 90);
        if (i > 1000) {
            leastLoss = std::min(leastLoss, near.remoteReport().value().lossPercent);
            mostLoss = std::max(mostLoss, near.remoteReport().value().lossPercent);
        }
    }
    const Statistics counted = far.receiver().statistics().value();
    EXPECT_EQ(counted.cumulativeLost, 7000u);
    EXPECT_NEAR(counted.lossPercent, 10, 1);
    EXPECT_NEAR(counted.jitter, 71, 5) << "10 ms in eight of nine packets";
    EXPECT_GE(counted.extendedHighestSequence, 70'000u) << "it begins with a random number, which may be 0";
    EXPECT_NEAR(leastLoss, 10, 1) << "a single report may cover 25 packets";
    EXPECT_NEAR(mostLoss, 10, 1);
    EXPECT_NEAR(near.remoteReport().value().cumulativeLost, 7000, 10);
    EXPECT_NEAR(near.rttMs().value(), 80, 1);
}

TEST_F(SessionTest, APeerThatStartsItsCountsAnewReportsTheSameLoss) {
    Session restarted{8000};
    for (int i = 1; i <= 2000; ++i) {
        Session& peer = i <= 1000 ? far : restarted;
        if (const RtpPacket packet = send(); i % 10 != 0)
            peer.receiver().receive(packet.bytes(), nowMs);
        if (const auto report = peer.pollRtcp(nowMs))
            near.receiveRtcp(*report, nowMs);
        const uint32_t loss = near.remoteReport().value_or(Statistics()).lossPercent;
        EXPECT_LE(loss, 12u) << i;
        EXPECT_GE(loss, i == 1000 || i == 1200 ? 8u : 0u);
    }
}

TEST_F(SessionTest, DuplicatesAndStraysAreDroppedAndARestartIsFollowed) {
    const RtpPacket first = send();
    const RtpPacket overtaken = send();
    EXPECT_TRUE(receive(first).value().newSource);
    EXPECT_TRUE(receive(send()).value().inOrder);
    EXPECT_FALSE(receive(overtaken).value().inOrder);
    EXPECT_FALSE(receive(overtaken));

    RtpPacket stray = first;
    stray.setSequence(first.sequence() + 30'000);
    EXPECT_FALSE(receive(stray));
    EXPECT_TRUE(receive(send()));
    stray.setSequence(stray.sequence() + 1);
    EXPECT_TRUE(receive(stray));
    EXPECT_EQ(far.receiver().statistics()->cumulativeLost, 0u);
}

TEST_F(SessionTest, ALostPacketIsAskedForAndRepeated) {
    for (const std::optional<uint8_t> rtx : {std::optional<uint8_t>(), std::optional<uint8_t>(97)}) {
        for (Session* end : {&near, &far}) {
            end->setNack(true);
            end->setRtx(rtx);
        }
        receive(send());
        const RtpPacket lost = send();
        receive(send());
        ASSERT_EQ(answer().repetitions.size(), 1u);
        EXPECT_FALSE(far.pollRtcp(nowMs + 1)) << "the answer may be on its way";
        nowMs += 120;
        const RtpPacket repeated = answer().repetitions.at(0).packet;
        EXPECT_EQ(repeated.payloadType(), rtx.value_or(96));
        EXPECT_EQ(receive(repeated).value().packet.bytes(), lost.bytes());
        EXPECT_TRUE(far.receiver().takeDueNacks(0, nowMs + 500).empty());
    }
}

TEST_F(SessionTest, NacksCannotMultiplyTheRate) {
    near.setNack(true);
    Nack everything{near.sender().ssrc(), {}};
    for (int i = 0; i < 100; ++i)
        everything.sequences.push_back(send(1000).sequence());
    size_t repeated = 0;
    for (int i = 0; i < 20; ++i)
        repeated += near.sender().resend(everything, 0, nowMs + i).size();
    EXPECT_NEAR(double(repeated), 50, 5);
}

TEST_F(SessionTest, RequestsReachTheSenderOnceAndNotWithRtcpOff) {
    EXPECT_FALSE(far.sendFullIntraRequest()) << "there is nobody to ask yet";
    receive(send());
    EXPECT_FALSE(far.sendApp({1, 2, Bytes(3)}));
    ASSERT_TRUE(far.sendFullIntraRequest() && far.sendTmmbr(64'000) && far.sendApp({1, 2, Bytes(4)}));
    const Bytes datagram = far.pollRtcp(nowMs).value();
    const Feedback feedback = near.receiveRtcp(datagram, nowMs).value();
    EXPECT_TRUE(feedback.fullIntraRequest);
    EXPECT_EQ(feedback.maxBitrateBps, 64'000u);
    EXPECT_EQ(feedback.apps.size(), 1u);
    EXPECT_EQ(RtcpCompound::parse(near.pollRtcp(nowMs).value())->tmmbn->bps, 64'000u);
    EXPECT_FALSE(near.receiveRtcp(datagram, nowMs)->fullIntraRequest);

    near.setRtcp(false);
    EXPECT_FALSE(near.receiveRtcp(datagram, nowMs)->maxBitrateBps);
    EXPECT_FALSE(near.pollRtcp(nowMs + 10'000));
}

TEST(RtcpCompound, IsReadBackWholeAndRefusedWhenCut) {
    const RtcpCompound compound{1,
                                {{1, 2, 3, 4, 5}},
                                {{6, 7, -8, 9, 10, 11, 12}},
                                "name",
                                {{13, {65'535, 0, 15, 16, 400}}},
                                14,
                                {{15, 16}},
                                {{17, 2'048'000}},
                                {{18, 300}},
                                {{19, 4'096'000}},
                                {{22, 23, {24}}},
                                {{20, 21, {1, 2, 3, 4}}},
                                true};
    const Bytes datagram = compound.write();
    EXPECT_TRUE(isRtcp(datagram));
    EXPECT_EQ(RtcpCompound::parse(datagram), compound);
    EXPECT_FALSE(RtcpCompound::parse(rtc::ByteSpan(datagram).first(datagram.size() - 1)));
    Bytes lying = datagram;
    lying[0] += 1; // one more report block than there is
    EXPECT_FALSE(RtcpCompound::parse(lying));
}

TEST(RtpPacket, LengthsMustAddUp) {
    const auto payloadLength = [](uint8_t first, Bytes behindHeader) {
        behindHeader.insert(behindHeader.begin(), {first, 96, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3});
        const auto packet = RtpPacket::parse(behindHeader);
        return packet ? static_cast<int>(packet->payload().size()) : -1;
    };
    EXPECT_EQ(payloadLength(0xB1, {0, 0, 0, 9, 0x10, 0, 0, 1, 1, 1, 1, 1, 'x', 0, 2}), 1);
    EXPECT_EQ(payloadLength(0x40, {1}), -1);
    EXPECT_EQ(payloadLength(0x82, {0, 0, 0, 9}), -1);
    EXPECT_EQ(payloadLength(0x90, {0xBE, 0xDE, 0, 1, 0}), -1);
    EXPECT_EQ(payloadLength(0xA0, {1, 3}), -1);
    EXPECT_EQ(payloadLength(0x80, Bytes(MaxPacketLength)), -1);
}

TEST(Red, CarriesWhatItsHeadersCanDescribe) {
    const std::vector<RedBlock> blocks{
        {8, 20'000, rtc::asBytes("too old")}, {8, 160, rtc::asBytes("old")}, {0, 0, rtc::asBytes("new")}};
    const Bytes payload = writeRed(blocks);
    EXPECT_EQ(payload, (Bytes{0x88, 0x02, 0x80, 3, 0, 'o', 'l', 'd', 'n', 'e', 'w'}));
    const auto read = parseRed(payload).value();
    EXPECT_EQ(read.at(0).timestampOffset, 160u);
    EXPECT_EQ(rtc::asText(read.at(1).data), "new");
    EXPECT_FALSE(parseRed(rtc::ByteSpan(payload).first(7)));
}

TEST(ImpairedLink, DelaysLosesAndQueues) {
    ImpairedLink narrow({.delayMs = 30, .bitsPerSecond = 80'000, .maxQueuedPackets = 2}, 1);
    EXPECT_EQ(narrow.arrivalMs(1000, 0), 130);
    EXPECT_EQ(narrow.arrivalMs(1000, 0), 230);
    EXPECT_FALSE(narrow.arrivalMs(1000, 0));
    EXPECT_EQ(narrow.arrivalMs(1000, 100), 330);

    ImpairedLink lossy({.lossPercent = 10}, 1);
    int lost = 0;
    for (int i = 0; i < 5000; ++i)
        lost += !lossy.arrivalMs(100, i);
    EXPECT_NEAR(lost, 500, 60);
}

} // namespace
} // namespace qivmme::rtp
