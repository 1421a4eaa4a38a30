#include "rtc/media/rtp/PacketPort.h"

#include "tests/support/Eventually.h"
#include "tests/support/TempDir.h"

#include <gtest/gtest.h>
#include <latch>

namespace qivmme::rtp {
namespace {

using rtc::Bytes;

/// Appends a tag, and drops what comes without it.
struct Tagging : Encryption {
    size_t encrypt(int, rtc::ByteSpan in, std::span<uint8_t> out) override {
        *std::ranges::copy(in, out.begin()).out = 'T';
        return in.size() + 1;
    }
    size_t decrypt(int, rtc::ByteSpan in, std::span<uint8_t> out, const PacketSource&) override {
        std::ranges::copy(in, out.begin());
        return in.back() == 'T' ? in.size() - 1 : 0;
    }
    size_t encryptRtcp(int, rtc::ByteSpan, std::span<uint8_t>) override { return 0; }
    size_t decryptRtcp(int, rtc::ByteSpan, std::span<uint8_t>, const PacketSource&) override { return 0; }
};

TEST(PacketPort, SendsEncryptedThroughItsSocketsAndDumpsInTheClear) {
    const support::TempDir folder;
    std::mutex mutex;
    Bytes onWire;
    const auto peer = UdpSockets::open("127.0.0.1", 0, 0, [&](rtc::ByteSpan datagram, const PacketSource&) {
        const std::lock_guard lock(mutex);
        onWire.assign(datagram.begin(), datagram.end());
    });
    Tagging tagging;
    PacketPort port(1, [](rtc::ByteSpan, const PacketSource&) {});
    port.setEncryption(&tagging);
    EXPECT_FALSE(port.setDestination("nowhere", 1, 2));
    ASSERT_TRUE(port.bind("127.0.0.1", 0, 0));
    ASSERT_TRUE(port.setDestination("127.0.0.1", peer->port(UdpSockets::Rtp), peer->port(UdpSockets::Rtcp)));
    ASSERT_TRUE(port.setLimits({.delayMs = 5}));
    ASSERT_TRUE(port.startDump(RtpDirection::Sent, folder / "dump"));

    const OutgoingPacket outgoing = Sender(8000).send({rtc::asBytes("hello")}, 0);
    ASSERT_TRUE(port.sendRtp(outgoing));
    ASSERT_TRUE(support::eventually([&] {
        const std::lock_guard lock(mutex);
        return !onWire.empty();
    }));
    EXPECT_EQ(port.admit(onWire), outgoing.packet.bytes());
    EXPECT_FALSE(port.admit(outgoing.packet.bytes()));

    port.stopDump(RtpDirection::Sent);
    auto dump = RtpDumpReader::open(folder / "dump");
    EXPECT_EQ(dump.value().next().value().packet, outgoing.packet.bytes());
    EXPECT_FALSE(dump->next());
    EXPECT_FALSE(port.sendRtcp(RtcpCompound{}.write())) << "what the encryption drops never leaves in the clear";
}

TEST(CallbackSlot, EmptyingWaitsForOtherThreadsButNotForItsOwn) {
    int object = 0;
    CallbackSlot<int> slot;
    slot.set(&object);
    std::latch entered(1);
    const std::jthread caller([&] {
        slot.call([&](int& called) {
            entered.count_down();
            EXPECT_TRUE(support::eventually([&] { return !slot.isSet(); }));
            slot.set(nullptr);
            called = 1;
        });
    });
    entered.wait();
    slot.set(nullptr);
    EXPECT_EQ(object, 1);
}

} // namespace
} // namespace qivmme::rtp
