#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/devices/audio/TestSound.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace qivmme;
using namespace support;

/// Hands each packet straight back to its channel. Like the engine's real user, it is freed once the channel is gone.
struct Loop : Transport {
    explicit Loop(VoiceEngine& engine) : network(engine.network()) {}

    bool sendRtp(int channel, rtc::ByteSpan packet, uint32_t) override { return sendRtcp(channel, packet); }
    bool sendRtcp(int channel, rtc::ByteSpan packet) override {
        return network.ReceivedRTPPacket(channel, packet) == 0;
    }

    VoENetwork& network;
};

TEST(Threads, ChannelsComeAndGoWhileSoundFlows) {
    const TempDir folder;
    const Sound note = tone(400, 0.01);
    const TestSound devices([&](std::span<int16_t> block) { audio::mixInto(block, note); }, {});
    const auto engine = VoiceEngine::Create();
    engine->base().Init();
    engine->audioProcessing().SetNsStatus(true);

    const auto comeAndGo = [&](const std::string& name) {
        for (int round = 0; round < 12; ++round) {
            Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, true, true);
            const auto loop = std::make_unique<Loop>(*engine);
            const int channel = engine->base().CreateChannel();
            engine->network().SetExternalTransport(channel, *loop);
            engine->codec().SetSendCodec(channel, {"opus", 116, 16000, 320, 1, 24000});
            engine->base().StartReceive(channel);
            engine->base().StartPlayout(channel);
            engine->base().StartSend(channel);
            engine->file().StartRecordingCall(round % 2 ? channel : AllChannels, folder / name, std::nullopt);
            std::atomic<bool> heard = false;
            const auto tap = engine->externalMedia().OpenTap(
                channel, TapPoint::Playout, 48000, [&](SoundSpan block) { heard = heard || audio::peakOf(block) > 0; });
            const auto feed = engine->externalMedia().OpenMicrophoneFeed(channel, audio::SampleRate, true);
            EXPECT_TRUE(eventually([&] { return heard.load(); }, [&] { feed->write(note); }));
            Mdl_AudioInputStop(MdlAudioVoiceIo);
            EXPECT_EQ(engine->base().DeleteChannel(channel), 0);
        }
    };
    const std::jthread first(comeAndGo, "first"), second(comeAndGo, "second"), third(comeAndGo, "third");
}

TEST(Threads, WhatTheSystemHasNoneForFailsAndSucceedsLater) {
    const auto engine = VoiceEngine::Create();
    int channel = -1;
    const std::function<int()> calls[] = {
        [&] { return engine->base().Init(); },
        [&] {
            channel = engine->base().CreateChannel();
            return engine->base().SetLocalReceiver(channel, 0, 0, "127.0.0.1");
        },
    };
    for (const auto& call : calls) {
        {
            const NoThreads exhausted;
            EXPECT_EQ(call(), -1);
            EXPECT_EQ(engine->base().LastError(), int(VoiceError::NoThread));
            EXPECT_NE(Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false), 0);
        }
        EXPECT_EQ(call(), 0);
    }
}

TEST(Threads, StoppingWaitsForACallbackThatIsRunning) {
    struct : Transport {
        bool sendRtp(int, rtc::ByteSpan, uint32_t) override {
            inside = true;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            inside = false;
            return true;
        }
        bool sendRtcp(int, rtc::ByteSpan) override { return true; }
        std::atomic<bool> inside = false;
    } slow;
    const auto engine = VoiceEngine::Create();
    engine->base().Init();
    for (const auto stop : {&VoEBase::StopSend, &VoEBase::DeleteChannel}) {
        const int channel = engine->base().CreateChannel();
        engine->network().SetExternalTransport(channel, slow);
        engine->base().StartSend(channel);
        ASSERT_TRUE(eventually([&] { return slow.inside.load(); }));
        EXPECT_EQ((engine->base().*stop)(channel), 0);
        EXPECT_FALSE(slow.inside);
    }
}

} // namespace
