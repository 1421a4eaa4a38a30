#include "rtc/mme/MmeLog.h"
#include "rtc/mme/common/CryptLayers.h"
#include "rtc/mme/srtp/SrtpContext.h"
#include "rtc/src/toolbox/Text.h"

#include <gmock/gmock.h>

namespace {

using namespace rtc;

/// The encryption of one stream, without the stream.
struct End {
    Bytes send(ByteSpan packet, size_t room = 1500) {
        Bytes output(room);
        output.resize(layers.encrypt(1, true, packet, output));
        return output;
    }

    Bytes receive(ByteSpan packet) {
        Bytes output(1500);
        output.resize(layers.decrypt(1, true, packet, output));
        return output;
    }

    void protect(const SrtpPolicy& policy) {
        ASSERT_EQ(srtp.setSend(policy), ZOS_OK);
        ASSERT_EQ(srtp.setRecv(policy), ZOS_OK);
        ASSERT_EQ(srtp.enableSend(true), ZOS_OK);
    }

    CryptLayers layers;
    SrtpContext srtp{1, mvcLog, std::bind_front(&CryptLayers::install, &layers),
                     std::bind_front(&CryptLayers::enable, &layers)};
};

Bytes rtp(uint8_t sequence) {
    Bytes packet = *fromHex("800f1200decafbadcafebabe");
    packet[3] = sequence;
    packet.resize(28, 0xab);
    return packet;
}

const Bytes Rtcp = *fromHex("80c90001cafebabe");

SrtpPolicy policyWith(uint8_t keyByte, size_t length = 30) {
    return {.key = Bytes(length, keyByte)};
}

TEST(Srtp, RtpAndRtcpPassWithEveryKindOfPolicy) {
    SrtpPolicy shortTag = policyWith(1);
    shortTag.authTagLength = 4;
    SrtpPolicy authenticationOnly = policyWith(1);
    authenticationOnly.cipher = SrtpPolicy::Cipher::None;
    authenticationOnly.rtpServices = authenticationOnly.rtcpServices = SrtpPolicy::Services::Authentication;

    for (const SrtpPolicy& policy : {policyWith(1), policyWith(1, 46), shortTag, authenticationOnly}) {
        End sender, receiver;
        sender.protect(policy);
        receiver.protect(policy);
        const Bytes sent = sender.send(rtp(1));
        ASSERT_EQ(sent.size(), 28u + policy.authTagLength);
        EXPECT_EQ(Bytes(sent.begin(), sent.begin() + 28) == rtp(1), policy.cipher == SrtpPolicy::Cipher::None);
        EXPECT_EQ(receiver.receive(sent), rtp(1));
        const Bytes report = sender.send(Rtcp);
        EXPECT_EQ(report.size(), Rtcp.size() + 14);
        EXPECT_EQ(receiver.receive(report), Rtcp);
    }
}

TEST(Srtp, WhatIsForgedReplayedLoopedOrShortIsDropped) {
    End sender, receiver;
    sender.protect(policyWith(1));
    receiver.protect(policyWith(1));
    const Bytes sent = sender.send(rtp(1));
    Bytes forged = sent;
    forged[20] ^= 1;

    EXPECT_THAT(receiver.receive(forged), testing::IsEmpty());
    EXPECT_THAT(sender.receive(sent), testing::IsEmpty());
    for (const Bytes& whole : {sent, sender.send(Rtcp)}) {
        for (size_t length = 0; length < whole.size(); ++length)
            EXPECT_THAT(receiver.receive(Bytes(whole.begin(), whole.begin() + length)), testing::IsEmpty()) << length;
    }
    EXPECT_EQ(receiver.receive(sent), rtp(1));
    EXPECT_THAT(receiver.receive(sent), testing::IsEmpty());
    EXPECT_THAT(sender.send(rtp(2), 37), testing::IsEmpty()) << "there is no room for the tag";
}

TEST(Srtp, ANewKeyCountsFromTheNextPacket) {
    End sender, receiver;
    sender.protect(policyWith(1));
    receiver.protect(policyWith(1));
    EXPECT_EQ(receiver.receive(sender.send(rtp(1))), rtp(1));
    sender.srtp.setSend(policyWith(2));
    EXPECT_THAT(receiver.receive(sender.send(rtp(2))), testing::IsEmpty());
    receiver.srtp.setRecv(policyWith(2));
    EXPECT_EQ(receiver.receive(sender.send(rtp(3))), rtp(3));
    EXPECT_EQ(sender.srtp.setSend(policyWith(3, 65)), ZOS_FAILED);
}

TEST(Srtp, NothingLeavesInTheClearUntilBothDirectionsAreOff) {
    End end;
    end.srtp.enableSend(true);
    end.srtp.enableRecv(true);
    end.srtp.enableSend(false);
    EXPECT_THAT(end.send(rtp(1)), testing::IsEmpty()) << "there is no key yet";
    end.srtp.enableRecv(false);
    EXPECT_EQ(end.send(rtp(1)), rtp(1));
}

/// Appends its mark, and takes it off again; drops a packet that doesn't end with it.
CryptHooks marking(uint8_t mark) {
    return {.encryptRtp =
                [=](uint32_t, ByteSpan input, std::span<uint8_t> output) {
                    *std::ranges::copy(input, output.begin()).out = mark;
                    return int(input.size() + 1);
                },
            .decryptRtp =
                [=](uint32_t, ByteSpan input, std::span<uint8_t> output, PacketSource) {
                    std::ranges::copy(input, output.begin());
                    return input.back() == mark ? int(input.size() - 1) : -1;
                }};
}

TEST(CryptLayers, EncryptFromTheHighestDownAndDecryptFromTheLowestUp) {
    End end;
    for (const uint8_t layer : {0, 1, 2}) {
        end.layers.install(layer, marking(layer));
        end.layers.enable(layer, layer != 1);
    }
    EXPECT_EQ(end.send(Bytes{9}), (Bytes{9, 2, 0}));
    EXPECT_EQ(end.receive(Bytes{9, 2, 0}), Bytes{9});
    EXPECT_THAT(end.receive(Bytes{9, 0, 2}), testing::IsEmpty());
    EXPECT_THAT(end.send(Bytes(1500), 2000), testing::IsEmpty()) << "it doesn't fit between two layers";
    EXPECT_EQ(end.layers.enable(3, true), ZOS_FAILED);
    EXPECT_EQ(end.layers.install(3, {}), ZOS_FAILED);
}

} // namespace
