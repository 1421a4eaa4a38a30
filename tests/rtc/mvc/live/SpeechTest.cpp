#include "rtc/mdm/Mdm.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/mvc/MvcwModule.h"
#include "tests/rtc/mvc/live/LiveVoice.h"
#include "tests/rtc/mvc/support/StatisticsValue.h"

#include <thread>

namespace {

using support::levelDb;
using support::valueInRow;
using Speech = LiveVoice;
namespace row = rtc::mvc::row;

constexpr double SilenceDb = -70;

class SpeechIn : public LiveVoice, public testing::WithParamInterface<std::string> {};

TEST_P(SpeechIn, TravelsFromTheMicrophoneThroughTwoStreamsToTheSpeaker) {
    uint8_t loudest = 255;
    onWire = [&](Packet& packet) {
        if (packet.isRtp) {
            EXPECT_EQ(packet.bytes[1] & 0x7f, 100);
        }
        loudest = std::min(loudest, packet.level);
        return true;
    };
    const auto [talker, listener] = connect(GetParam());

    EXPECT_TRUE(hears(speech));
    EXPECT_LT(loudest, 40);
    EXPECT_TRUE(hadEvent(MVC_EVNT_RECV_STARTED, listener));
    uint32_t level = 0;
    EXPECT_TRUE(runUntil([&] { return Mvc_SpkGetLv(MVC_STREAM_ALL, level) == ZOS_OK && level > 60; }));
}

INSTANTIATE_TEST_SUITE_P(Codecs, SpeechIn, testing::Values("opus", "AMR", "AMR-WB", "G722", "G729", "PCMU", "PCMA"));

TEST_F(Speech, AMutedMicrophoneSendsSilence) {
    Mvc_SetRec(MVC_STREAM_ALL, false);
    connect();
    EXPECT_LT(levelDb(listenFor(50)), SilenceDb);
    Mvc_SetRec(MVC_STREAM_ALL, true);
    EXPECT_TRUE(hears(speech));
}

TEST_F(Speech, TenPercentLossIsHeardThroughAndShownOnBothSides) {
    int packets = 0;
    onWire = [&](Packet& packet) { return !packet.isRtp || ++packets % 10 != 0; };
    const auto [talker, listener] = connect();
    Mvc_FecEnable(talker, true);
    EXPECT_TRUE(hears(speech));

    ASSERT_TRUE(runUntil([&] {
        const auto reported = rtc::parseNumber<int>(valueInRow(Mvc_GetStatistics(talker), row::SentLost));
        return reported >= 10;
    }));
    const auto isAboutTen = testing::AnyOf("9", "10", "11");
    EXPECT_THAT(valueInRow(Mvc_GetStatistics(talker), row::SentLossRatio), isAboutTen);
    EXPECT_THAT(valueInRow(Mvc_GetStatistics(listener), row::RecvLossRatio), isAboutTen);
    MvcSessionReport report;
    Mvc_GetSessionReport(listener, report);
    EXPECT_NEAR(report.lossPerMille, 100, 15);
    EXPECT_LE(report.quality, 4u);
}

TEST_F(Speech, TheCountersAreThoseOfThePacketsOnTheWire) {
    size_t packets = 0;
    size_t bytes = 0;
    onWire = [&](Packet& packet) {
        packets += packet.isRtp;
        bytes += packet.isRtp ? packet.bytes.size() + 28 : 0;
        return true;
    };
    const auto [talker, listener] = connect("PCMU");
    listenFor(20);
    Mvc_SetSend(talker, false);

    EXPECT_TRUE(runUntil([&] { return valueInRow(Mvc_GetRecvStats(listener), 1) == std::to_string(packets); }));
    const auto totals = rtc::mvc::enter().get([](auto& engine) { return engine.streams.GetTotalTraffic(false); });
    EXPECT_EQ(totals.sentBytes, bytes);
    EXPECT_EQ(totals.receivedBytes, bytes);
}

TEST_F(Speech, AKeyToneAndAnApplicationPacketReachThePeer) {
    const auto [talker, listener] = connect("PCMU");
    Mvc_SetRec(talker, false);
    const auto signal = [](rtc::mvc::MvcwStrm& stream) {
        return stream.media.DtmfSend(5, 1000, true) | stream.network.RtcpAppSend(3, 0x50494e47, rtc::Bytes{1, 2, 3, 4});
    };
    ASSERT_EQ(rtc::mvc::enter().run(rtc::mvc::onStream(talker, signal)).result(), ZOS_OK);

    // In short pieces, since the jitter buffer may stretch the sound and so shift its phase.
    const support::Sound heard = listenFor(50);
    constexpr size_t Piece = 640;
    int piecesOfTheKey = 0;
    for (size_t at = 0; at + Piece <= heard.size(); at += Piece) {
        const auto piece = support::SoundSpan(heard).subspan(at, Piece);
        piecesOfTheKey += support::shareAt(piece, 770) > 0.3 && support::shareAt(piece, 1336) > 0.3;
    }
    EXPECT_GE(piecesOfTheKey, 5);
    const MvcEvnt packet{
        .id = MVC_EVNT_RTCP_APP, .streamId = listener, .subtype = 3, .name = 0x50494e47, .data = {1, 2, 3, 4}};
    EXPECT_TRUE(runUntil([&] { return std::ranges::count(events, packet) == 1; }));
}

TEST_F(Speech, WithSrtpOnlyTheRightKeyHears) {
    const rtc::SrtpPolicy right{.key = rtc::Bytes(30, 1)};
    const auto [talker, listener] = connect("PCMU", true);
    Mvcw_SrtpSetSend(talker, right);
    Mvcw_SrtpEnableSend(talker, true);
    Mvcw_SrtpSetRecv(listener, {.key = rtc::Bytes(30, 2)});
    Mvcw_SrtpEnableRecv(listener, true);
    onWire = [&](Packet& packet) {
        EXPECT_TRUE(!packet.isRtp || packet.bytes.size() == 12 + 160 + 10);
        return true;
    };
    Mvc_ResumeAllStrm();

    EXPECT_LT(levelDb(listenFor(50)), SilenceDb);
    Mvcw_SrtpSetRecv(listener, right);
    EXPECT_TRUE(hears(speech));
}

TEST_F(Speech, ComesBackAfterTheDevicesWereTakenAway) {
    const auto [talker, listener] = connect();
    ASSERT_TRUE(hears(speech));

    Mdl_AudioSetInterrupted(true);
    ASSERT_TRUE(runUntil([&] { return hadEvent(MVC_EVNT_INTERRUPTED); }));
    uint32_t level = 0;
    EXPECT_EQ(Mvc_SpkGetLv(listener, level), ZOS_FAILED);
    Mvc_SetSendPayload(talker, 103);
    onWire = [](Packet& packet) { return !packet.isRtp || (packet.bytes[1] & 0x7f) == 103; };

    Mdl_AudioSetInterrupted(false);
    ASSERT_TRUE(runUntil([&] { return hadEvent(MVC_EVNT_RESUMED); }));
    EXPECT_TRUE(hears(speech));
}

TEST_F(Speech, ComesBackAfterAStopWithOpenStreamsAndANewStart) {
    const auto first = connect();
    listenFor(10);
    Mvc_Stop();
    EXPECT_EQ(Mvc_SetSend(first.talker, true), ZOS_FAILED);

    start();
    EXPECT_EQ(connect().talker, first.talker);
    EXPECT_TRUE(hears(speech));
}

TEST_F(Speech, ADesktopsDefaultsCancelTheEcho) {
    Mvc_Stop();
    Mvc_Start();
    ASSERT_EQ(Mdm_Start(), ZOS_OK);
    echoing = true;
    const MVC_STREAM_ID own = open();
    Mdm_ApplyAudioParms(nullptr, own);
    Mvc_DspSetAgcEnable(false);
    // Leaves the work to the canceller, which otherwise just turns the microphone down at first.
    Mvc_DspSetAecInitSuppMode(0);
    Mvc_SetSend(own, true);
    support::writeWav(runtime.folder / "far.wav", speech);
    Mvc_SndPlayStartX(runtime.folder / "far.wav", MVC_FILE_WAV, 0, 0, 0, 0);

    uint8_t loudest = 255;
    onWire = [&](Packet& packet) { return loudest = std::min(loudest, packet.level), true; };
    const auto loudestSentDb = [&] {
        loudest = 255;
        EXPECT_GT(levelDb(listenFor(75)), -35) << "the far end speaks";
        return -int(loudest);
    };
    const int atFirst = loudestSentDb();
    EXPECT_GT(atFirst, -30);
    EXPECT_TRUE(runUntil([&] { return loudestSentDb() < atFirst - 20; }));
}

TEST_F(Speech, StreamsOpenAndCloseAndTheModuleStopsWhileOthersTalk) {
    clock.reset();
    std::atomic<int> packets = 0;
    const auto churn = [&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            const auto sent = std::make_shared<std::atomic<bool>>();
            MVC_STREAM_ID id = MVC_STREAM_NONE;
            Mvc_OpenE([&packets, sent](auto...) { return ++packets, *sent = true, ZOS_OK; }, false, id);
            Mvcw_SrtpSetSend(id, {.key = rtc::Bytes(30, 1)});
            Mvcw_SrtpEnableSend(id, true);
            Mvc_SetRecv(id, true);
            for (int look = 0; look < 50 && !*sent && Mvc_SetSend(id, true) == ZOS_OK; ++look) {
                Mvcw_SrtpSetSend(id, {.key = rtc::Bytes(30, uint8_t(look))});
                Mvc_GetStatistics(id);
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
            }
            Mvc_Close(id);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    const auto restart = [&] {
        Mvc_Stop();
        start();
    };
    {
        const std::jthread one(churn), other(churn);
        for (int round = 1; round <= 5; ++round) {
            const int before = packets;
            ASSERT_TRUE(runUntil([&] { return packets >= before + 6; }));
            std::atomic<bool> restarted = false;
            const std::jthread third([&] { restart(), restarted = true; });
            ASSERT_TRUE(runUntil([&] { return restarted.load(); }));
        }
    }
    restart();
    connect();
    EXPECT_TRUE(hears(speech));
}

} // namespace
