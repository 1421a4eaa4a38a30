#include "rtc/media/audio/codecs/G729.h"
#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/src/toolbox/BadLink.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/audio/rig/EchoRoom.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"

extern "C" {
#include <bcg729/encoder.h>
}
#include <gmock/gmock.h>
#include <random>
#include <set>

namespace {

using namespace qivmme;
using namespace support;

using testing::ElementsAre;

class Channel : public testing::Test, protected VoiceRig {
protected:
    JitterStatistics jitterOf(int channel) {
        JitterStatistics statistics;
        EXPECT_EQ(engine().netEqStats().GetJitterStatistics(channel, statistics), 0);
        return statistics;
    }

    void loseEvery(int nth) {
        network = [nth, count = 0](rtc::ByteSpan) mutable {
            return ++count % nth == 0 ? std::nullopt : std::optional(0);
        };
    }

    rtp::RtpPacket sentPacket(size_t index) { return *rtp::RtpPacket::parse(sent.at(index).packet); }

    size_t countOfType(int type) {
        return std::ranges::count(sent, type, [](const Sent& one) { return one.packet[1] & 0x7F; });
    }

    const Sound talk = speech(3);
};

struct Events : VoiceEngineObserver {
    void onVoiceEvent(int, VoiceEvent event) override { seen.push_back(event); }
    std::vector<VoiceEvent> seen;
};

TEST_F(Channel, CarriesSpeechWithEveryCodec) {
    const struct {
        const char* name;
        int packetMs;
        uint32_t timestampStep;
        AmrFormat format = AmrFormat::OctetAligned;
    } cases[] = {{"opus", 20, 960},   {"opus", 60, 2880},
                 {"opus", 120, 5760}, {"AMR", 20, 160},
                 {"AMR-WB", 40, 640}, {"PCMU", 20, 160},
                 {"PCMA", 60, 480},   {"G722", 20, 160},
                 {"L16", 20, 320},    {"AMR", 60, 480, AmrFormat::BandwidthEfficient},
                 {"G729AB", 20, 160}, {"G729AB", 60, 480}};
    for (const auto& [name, packetMs, timestampStep, format] : cases) {
        SCOPED_TRACE(name + (" " + std::to_string(packetMs)));
        const int from = sender(listed(name, packetMs));
        const int to = receiver(from);
        engine().codec().SetAMREncFormat(from, format);
        engine().codec().SetAMRDecFormat(to, format);
        sent.clear();

        const Sound heard = speak(talk);
        EXPECT_GT(likeness(heard, talk), 0.8);
        EXPECT_NEAR(levelDb(heard), levelDb(talk), 3);
        EXPECT_EQ(sent.size(), 3000u / packetMs);
        EXPECT_EQ(sentPacket(5).timestamp() - sentPacket(4).timestamp(), timestampStep);
        EXPECT_EQ(jitterOf(to).concealedMs, 0u);
        AudioCodec received;
        EXPECT_EQ(engine().codec().GetRecCodec(to, received), 0);
        EXPECT_EQ(received.name, name);
        engine().base().DeleteChannel(from);
        engine().base().DeleteChannel(to);
    }
}

TEST_F(Channel, FollowsACodecAndPayloadTypeThatChangeWhileSending) {
    const int from = sender(listed("PCMU"));
    const int to = receiver(from);
    speak(talk);
    AudioCodec opus = listed("opus");
    opus.payloadType = listed("AMR").payloadType;
    ASSERT_EQ(engine().codec().SetRecPayloadType(to, opus), 0);
    ASSERT_EQ(engine().codec().SetSendCodec(from, opus), 0);
    EXPECT_GT(likeness(speak(talk), talk), 0.8);
}

TEST_F(Channel, RefusesWhatItCannotDo) {
    const int channel = engine().base().CreateChannel();
    AudioCodec codec;
    VoiceRtcpStatistics statistics;
    EXPECT_NE(engine().codec().GetSendCodec(channel, codec), 0);
    EXPECT_NE(engine().codec().GetRecCodec(channel, codec), 0);
    EXPECT_NE(engine().rtpRtcp().GetSentRTCPStatistics(channel, statistics), 0);
    EXPECT_NE(engine().codec().SetSendCodec(channel, listed("AMR", 30)), 0);
    EXPECT_NE(engine().codec().SetSendCodec(channel, listed("L16", 60)), 0);
    EXPECT_NE(engine().codec().SetSendCodec(channel, listed("CN")), 0);
    EXPECT_NE(engine().rtpRtcp().SetRTPAudioLevelIndicationStatus(channel, true, 15, true), 0);
    EXPECT_NE(engine().base().StartSend(AllChannels), 0);
    EXPECT_EQ(engine().base().LastError(), int(VoiceError::InvalidChannel));

    engine().base().DeleteChannel(channel);
    EXPECT_NE(engine().base().DeleteChannel(channel), 0);
    EXPECT_NE(engine().base().CreateChannel(), channel);
}

TEST_F(Channel, TellsTheLevelAndSendsSilenceWhileMuted) {
    const int from = sender(listed("opus", 60));
    const int to = receiver(from);
    ASSERT_EQ(engine().rtpRtcp().SetRTPAudioLevelIndicationStatus(from, true, 0, false), 0);
    speak(tone(440, 0.6, 8000));
    unsigned level = 0;
    engine().volumeControl().GetSpeechOutputLevelFullRange(to, level);
    EXPECT_NEAR(level, 8000, 1500);
    EXPECT_EQ(sent.back().level, 15u);
    EXPECT_EQ(sent.back().packet[0] & 0x10, 0) << "no header extension was asked for";

    for (const int muted : {from, AllChannels}) {
        engine().volumeControl().SetInputMute(muted, true);
        EXPECT_LT(levelDb(between(speak(talk), 1, 3)), -70);
        EXPECT_EQ(sent.back().level, 127u);
        engine().volumeControl().SetInputMute(muted, false);
    }
    EXPECT_GT(likeness(speak(talk), talk), 0.8);
}

TEST_F(Channel, RepairsLossWithEachKindOfProtection) {
    const struct {
        const char* codec;
        int redType;
    } cases[] = {{"opus", -1}, {"AMR", 127}};
    loseEvery(10);
    for (const auto& [codec, redType] : cases) {
        SCOPED_TRACE(codec);
        const int from = sender(listed(codec));
        const int to = receiver(from);
        speak(talk);
        EXPECT_EQ(jitterOf(to).packetsRecovered, 0u);
        ASSERT_EQ(engine().rtpRtcp().SetFECStatus(from, FecMode::WithVideo, redType), 0);
        EXPECT_GT(likeness(speak(talk), talk), 0.8);
        EXPECT_GE(jitterOf(to).packetsRecovered, 11u) << "of 15 lost";

        VoiceRtcpStatistics ours, theirs;
        ASSERT_EQ(engine().rtpRtcp().GetReceivedRTCPStatistics(to, ours), 0);
        ASSERT_EQ(engine().rtpRtcp().GetSentRTCPStatistics(from, theirs), 0);
        EXPECT_NEAR(ours.lossPercent, 10, 2);
        EXPECT_NEAR(theirs.lossPercent, 10, 5);
        engine().base().DeleteChannel(from);
        engine().base().DeleteChannel(to);
    }
}

TEST_F(Channel, AsksForLostPacketsAndWaitsForThem) {
    const int from = sender(listed("PCMU"));
    const int to = receiver(from);
    engine().rtpRtcp().SetNACKFECStatus(from, true);
    engine().rtpRtcp().SetNACKFECStatus(to, true);
    network = [seen = std::set<uint16_t>()](rtc::ByteSpan packet) mutable {
        const bool first = seen.insert(uint16_t(packet[2] << 8 | packet[3])).second;
        return first && seen.size() % 10 == 0 ? std::nullopt : std::optional(0);
    };
    speak(talk);
    const uint64_t concealed = jitterOf(to).concealedMs;
    speak(talk);
    EXPECT_EQ(jitterOf(to).concealedMs, concealed);
}

TEST_F(Channel, AfterAnOutageSpeechGoesOnAtOnceAndAtItsPace) {
    const int from = sender(listed("opus"));
    const int to = receiver(from);
    engine().rtpRtcp().SetNACKFECStatus(from, true);
    engine().rtpRtcp().SetNACKFECStatus(to, true);
    speak(talk);
    for (const double seconds : {0.6, 2.0, 5.0}) {
        SCOPED_TRACE(seconds);
        network = [](rtc::ByteSpan) { return std::nullopt; };
        wait(seconds);
        network = [](rtc::ByteSpan) { return 0; };
        const uint64_t stretched = jitterOf(to).stretchedMs;
        EXPECT_GT(likeness(speak(talk), talk), 0.8);
        EXPECT_EQ(jitterOf(to).stretchedMs, stretched);
    }
}

TEST_F(Channel, LeavesPausesOut) {
    for (const char* codec : {"opus", "AMR", "PCMU"}) {
        SCOPED_TRACE(codec);
        const int from = sender(listed(codec));
        const int to = receiver(from);
        engine().codec().SetVADStatus(from, true);
        speak(talk);
        wait(1);
        sent.clear();
        wait(2);
        EXPECT_THAT(sent.size(), testing::AllOf(testing::Gt(0u), testing::Lt(20u)));
        EXPECT_EQ(countOfType(13), codec == std::string("PCMU") ? sent.size() : 0);
        EXPECT_GT(likeness(speak(talk), talk), 0.8);
        EXPECT_EQ(jitterOf(to).concealedMs, 0u);
        engine().base().DeleteChannel(from);
        engine().base().DeleteChannel(to);
    }
}

TEST(G729, FillsAPeersPausesWithThePeersNoise) {
    const std::unique_ptr<bcg729EncoderChannelContextStruct, decltype(&closeBcg729EncoderChannel)> peer(
        initBcg729EncoderChannel(true), closeBcg729EncoderChannel);
    const auto decoder = audio::makeG729Decoder();
    std::minstd_rand random;
    Sound heard;
    int missing = 0;
    for (int frame = 0; frame < 400; ++frame) {
        std::array<int16_t, 80> sound;
        for (int16_t& sample : sound)
            sample = int16_t(random() % 100) - 50;
        rtc::Bytes payload(10);
        uint8_t length = 0;
        bcg729Encoder(peer.get(), sound.data(), payload.data(), &length);
        payload.resize(length);
        if (payload.empty()) {
            EXPECT_TRUE(decoder->inPause());
            decoder->conceal(heard);
            ++missing;
        } else {
            EXPECT_EQ(decoder->duration(payload), audio::FrameSamples);
            decoder->decode(payload, heard);
        }
    }
    EXPECT_GT(missing, 200);
    EXPECT_NEAR(levelDb(between(heard, 2, 4)), 20 * std::log10(50 / std::sqrt(3) / 32768), 4);
    EXPECT_EQ(decoder->duration(rtc::Bytes(22)), 3 * audio::FrameSamples);
    for (const size_t malformed : {0, 1, 13, 250})
        EXPECT_EQ(decoder->duration(rtc::Bytes(malformed)), 0);
}

TEST_F(Channel, SendsKeysAsTonesAndAsEvents) {
    const int from = sender(listed("opus"));
    receiver(from);
    for (const bool outOfBand : {false, true}) {
        sent.clear();
        // Longer than the duration field of one event can say at 48 kHz.
        ASSERT_EQ(engine().dtmf().SendTelephoneEvent(from, 5, outOfBand, 1600, 10), 0);
        const Sound heard = wait(2);
        for (const double at : {0.3, 1.5})
            EXPECT_GT(shareAt(between(heard, at, at + 0.05), 770) + shareAt(between(heard, at, at + 0.05), 1336), 0.8);
        EXPECT_LT(levelDb(between(heard, 1.8, 2)), -50);
        EXPECT_EQ(countOfType(108), outOfBand ? 82u : 0u);
    }
}

TEST_F(Channel, FitsItsRateToANarrowLinkAndRaisesItAgain) {
    const int from = sender(listed("opus"));
    const int to = receiver(from);
    // The estimate goes back in the receiver's own packets.
    engine().base().StartReceive(from);
    engine().base().StartSend(to);
    for (const int channel : {from, to}) {
        engine().codec().SetAudioArs(channel, true, true);
        engine().codec().SetAudioArsParams(channel, 12000, 50000);
    }
    rtc::BadLink link;
    rtc::LinkConditions conditions{.rate = 26'000, .queueMs = 500};
    std::minstd_rand random;
    network = [&](rtc::ByteSpan packet) -> std::optional<int> {
        if (sent.back().channel == to)
            return 0;
        const auto nowMs = double(rtc::monotonicMs());
        const auto arrivalMs = link.arrivalMs(packet.size(), nowMs, conditions, random);
        return arrivalMs ? std::optional(int(*arrivalMs - nowMs)) : std::nullopt;
    };
    const auto wireRateAfter = [&](int seconds) {
        for (int second = 0; second < seconds; second += 3)
            speak(talk);
        int bitRate = 0, packetMs = 0;
        engine().codec().GetCodecRateAndFrameLength(from, bitRate, packetMs);
        return bitRate + 40 * 8 * 1000 / packetMs;
    };
    EXPECT_THAT(wireRateAfter(12), testing::AllOf(testing::Ge(12000), testing::Lt(30000)));
    conditions.rate = 1'000'000;
    EXPECT_THAT(wireRateAfter(24), testing::AllOf(testing::Gt(35000), testing::Le(50000)));
}

TEST_F(Channel, ReportsTheFirstPacketSilenceAndItsEnd) {
    Events events;
    engine().base().RegisterVoiceEngineObserver(events);
    const int from = sender(listed("PCMU"));
    engine().network().SetPacketTimeoutNotification(receiver(from), true, 2, 4);
    wait(3);
    engine().base().StopSend(from);
    wait(1.9);
    EXPECT_THAT(events.seen, ElementsAre(VoiceEvent::FirstPacket));
    wait(3);
    engine().base().StartSend(from);
    EXPECT_GT(likeness(speak(talk), talk), 0.8);
    EXPECT_THAT(events.seen, ElementsAre(VoiceEvent::FirstPacket, VoiceEvent::RtpTimedOut, VoiceEvent::RtcpTimedOut,
                                         VoiceEvent::PacketsAgain));
}

TEST_F(Channel, PassesAllPacketsThroughTheEncryption) {
    struct : Encryption, VoERTCPObserver {
        size_t encrypt(int, rtc::ByteSpan in, std::span<uint8_t> out) override {
            std::ranges::copy(in, out.begin());
            std::ranges::reverse(out.first(in.size()).subspan(2));
            return in.size();
        }
        size_t encryptRtcp(int id, rtc::ByteSpan in, std::span<uint8_t> out) override { return encrypt(id, in, out); }
        size_t decrypt(int id, rtc::ByteSpan in, std::span<uint8_t> out, const PacketSource&) override {
            return encrypt(id, in, out);
        }
        size_t decryptRtcp(int id, rtc::ByteSpan in, std::span<uint8_t> out, const PacketSource&) override {
            return encrypt(id, in, out);
        }
        void onRtcpApplicationData(int, uint8_t, uint32_t, rtc::ByteSpan data) override { told += rtc::asText(data); }
        std::string told;
    } user;
    const int from = sender(listed("PCMU"));
    const int to = receiver(from);
    engine().rtpRtcp().RegisterRTCPObserver(to, user);
    engine().encryption().RegisterExternalEncryption(from, user);
    EXPECT_LT(likeness(speak(talk), talk), 0.2);
    engine().encryption().RegisterExternalEncryption(to, user);
    ASSERT_EQ(engine().rtpRtcp().SendApplicationDefinedRTCPPacket(from, 1, 2, rtc::asBytes("ping")), 0);
    EXPECT_GT(likeness(speak(talk), talk), 0.8);
    EXPECT_EQ(user.told, "ping");
}

TEST_F(Channel, HoldsSoundBackForLipSyncAndSaysWhereItIs) {
    const int to = receiver(sender(listed("PCMU")));
    PlayoutPosition position;
    EXPECT_NE(engine().videoSync().GetPlayoutPosition(to, position), 0);
    const int lag = lagOf(speak(talk), talk);
    engine().videoSync().SetMinimumPlayoutDelay(to, 200);
    speak(talk);
    EXPECT_NEAR((lagOf(speak(talk), talk) - lag) / audio::SamplesPerMs, 200, 15);

    ASSERT_EQ(engine().videoSync().GetPlayoutPosition(to, position), 0);
    EXPECT_NEAR(position.delayMs, 200, 15);
    const int64_t ntpNowMs = rtc::wallMs() + 2'208'988'800'000;
    EXPECT_NEAR(ntpNowMs - position.senderNtpMs.value(), 220, 20);
}

} // namespace
