#include "rtc/media/video/receive/LipSync.h"

#include "rtc/media/api/VoiceEngine.h"
#include "tests/rtc/media/video/OnEngine.h"
#include "tests/support/Program.h"

namespace qivmme {
namespace {

using namespace support;

TEST(LipSync, TheEarlierOneWaits) {
    // The sound heard at 10'000 was made at 500 on the sender's clock, as was the picture with the time stamp 0.
    const auto delays = [](int64_t pictureAtMs) {
        const LipSync sync = LipSync::between({60, 0, 500}, 10'000, {400, uint32_t(-9000)}, 0, pictureAtMs);
        return std::pair(sync.videoDelayMs, sync.minimumAudioDelayMs);
    };
    EXPECT_EQ(delays(10'000), std::pair(0, 60));
    EXPECT_EQ(delays(9'800), std::pair(200, 0));
    EXPECT_EQ(delays(10'200), std::pair(0, 260));
    EXPECT_EQ(delays(19'000), std::pair(0, 500));
}

TEST_F(OnEngine, TheSoundWaitsForAPictureThatTakesLonger) {
    const auto voice = VoiceEngine::Create();
    VoEBase& voiceBase = voice->base();
    ASSERT_EQ(voiceBase.Init(), 0);
    const int talk = voiceBase.CreateChannel();
    const uint16_t voicePort = freeUdpPortPair();
    ASSERT_EQ(voiceBase.SetLocalReceiver(talk, voicePort, voicePort + 1, "127.0.0.1"), 0);
    ASSERT_EQ(voiceBase.SetSendDestination(talk, voicePort, "127.0.0.1", {}), 0);
    ASSERT_EQ(voiceBase.StartReceive(talk) + voiceBase.StartPlayout(talk) + voiceBase.StartSend(talk), 0);

    Station station(*engine, "camera", plainCodec(160, 90, 100));
    const uint16_t port = freeUdpPortPair();
    ASSERT_EQ(engine->network().SetLocalReceiver(station.channel, port, port + 1, "127.0.0.1"), 0);
    ASSERT_EQ(engine->network().SetSendDestination(station.channel, "127.0.0.1", port, port + 1), 0);
    ASSERT_EQ(engine->network().SetLimit(station.channel, {.delayMs = 400}), 0);
    EXPECT_NE(engine->base().ConnectAudioChannel(station.channel, talk), 0);
    engine->base().SetVoiceEngine(voice.get());
    ASSERT_EQ(engine->base().ConnectAudioChannel(station.channel, talk), 0);

    EXPECT_TRUE(film(station, [&] {
        PlayoutPosition sound;
        return voice->videoSync().GetPlayoutPosition(talk, sound) == 0 && sound.delayMs > 300;
    }));
}

} // namespace
} // namespace qivmme
