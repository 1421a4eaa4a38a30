#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/rtp/RtcpCompound.h"
#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/media/video/codecs/h264/Decoder.h"
#include "rtc/media/video/codecs/h264/NalUnit.h"
#include "rtc/media/video/picture/PictureFile.h"
#include "rtc/media/video/send/ViEEncoder.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/video/OnEngine.h"
#include "tests/support/NoThreads.h"
#include "tests/support/TempDir.h"

#include <atomic>

namespace qivmme {
namespace {

using namespace support;
using namespace std::chrono_literals;

struct Observer : ViEDecoderObserver, ViERenderObserver, ViENetworkObserver, ViERTPObserver, ViERTCPObserver {
    void onKeyFrameWanted(int) override { ++keyFramesWanted; }
    void onRenderFrameRate(int, int rate) override { zeroRates += rate == 0; }
    void onPacketTimeout(int, PacketTimeoutKind kind) override { timeouts.lock()->push_back(kind); }
    void onRtpApplicationData(int, uint8_t subtype, rtc::ByteSpan data, uint32_t) override { note(subtype, data); }
    void onRtcpApplicationData(int, uint8_t subtype, uint32_t, rtc::ByteSpan data) override { note(subtype, data); }
    void note(uint8_t subtype, rtc::ByteSpan data) { (*items.lock())[subtype] = rtc::asText(data); }

    std::atomic<int> keyFramesWanted = 0;
    std::atomic<int> zeroRates = 0;
    Guarded<std::vector<PacketTimeoutKind>> timeouts;
    Guarded<std::map<int, std::string>> items;
};

class EngineTest : public OnEngine {
protected:
    Observer observer;
};

TEST_F(EngineTest, ARoomsViewerGetsTheChosenLayerAndAsksForAKeyFrameToBeginIt) {
    std::atomic<int> chosen = -1;
    Station viewer(*engine, "viewer", roomCodec());
    Station sender(*engine, "sender", roomCodec());
    for (const int channel : {sender.channel, viewer.channel}) {
        ASSERT_EQ(engine->rtpRtcp().SetRTCPStatus(channel, false), 0);
        ASSERT_EQ(engine->rtpRtcp().SetFECStatus(channel, true, RedPayloadType, FecPayloadType), 0);
        ASSERT_EQ(engine->rtpRtcp().SetFECFixedProtection(channel, true, 100), 0);
        ASSERT_EQ(engine->rtpRtcp().RegisterRtpHeaderExtension(channel, VideoHeaderExtension::Cvo, 13), 0);
        ASSERT_EQ(engine->network().SetMTU(channel, 1388), 0);
        ASSERT_EQ(engine->codec().EnableAdaptiveAspect(channel, true, 0), 0);
    }
    engine->codec().SetKeyFrameRequestCallbackStatus(viewer.channel, true);
    engine->codec().RegisterDecoderObserver(viewer.channel, observer);
    std::atomic<bool> begun = false;
    sender.sendTo([&](rtc::ByteSpan packet, uint32_t info) {
        EXPECT_LE(packet.size(), 1388u);
        const LayerInfo layer = LayerInfo::fromWord(info);
        if (layer.spatialLayer == std::min<int>(chosen, layer.highestSpatialLayer))
            viewer.receive(packet);
        begun = begun || !layer.switchingPoint;
    });

    ASSERT_TRUE(film(sender, [&] { return begun.load(); }));
    chosen = 2;
    ASSERT_TRUE(film(sender, [&] { return observer.keyFramesWanted > 0; }));
    EXPECT_EQ(viewer.shownCount(), 0);
    engine->codec().SendKeyFrame(sender.channel);
    ASSERT_TRUE(film(sender, [&] { return viewer.shownCount() > 10; }));
    EXPECT_EQ(viewer.shown().width(), 640);
    EXPECT_TRUE(shows(viewer.shown(), "Ann"));

    engine->codec().SetEncoderSendLevel(sender.channel, false, 0x000700);
    ASSERT_TRUE(film(sender, [&] { return viewer.shown().width() == 320; }));
    rotation = 90;
    ASSERT_TRUE(film(sender, [&] { return viewer.shown().rotation == 90; }));
    EXPECT_EQ(viewer.shown().width(), 320) << "the viewer is told the angle, and the pixels stay";
    engine->base().StopSend(sender.channel);
}

TEST_F(EngineTest, ACallHealsItselfByRtcpAndCarriesApplicationData) {
    std::atomic<bool> outage = false;
    std::atomic<int> lost = 0;
    Station callee(*engine, "callee", plainCodec(320, 180, 300));
    Station caller(*engine, "caller", plainCodec(320, 180, 300));
    callee.sendTo(caller);
    caller.sendTo([&](rtc::ByteSpan packet, uint32_t) {
        outage && !rtp::isRtcp(packet) ? void(++lost) : callee.receive(packet);
    });
    ViERTP_RTCP& rtpRtcp = engine->rtpRtcp();
    rtpRtcp.SetKeyFrameRequestMethod(callee.channel, KeyFrameRequestMethod::Fir);
    rtpRtcp.RegisterRTPObserver(callee.channel, observer);
    rtpRtcp.RegisterRTCPObserver(callee.channel, observer);
    for (const int channel : {caller.channel, callee.channel})
        rtpRtcp.RegisterRtpHeaderExtension(channel, VideoHeaderExtension::ApplicationData, 5);
    ASSERT_TRUE(film(caller, [&] { return shows(callee.shown(), "Ann"); }));

    outage = true;
    ASSERT_TRUE(film(caller, [&] { return lost >= 5; }));
    outage = false;
    const Portrait bob("Bob", 640, 360);
    ASSERT_TRUE(eventually([&] { return shows(callee.shown(), "Bob"); }, [&] { caller.feed(next(bob)); }));
    VideoRtcpStatistics reported;
    ASSERT_TRUE(film(caller, [&] {
        return rtpRtcp.GetSentRTCPStatistics(caller.channel, reported) == 0 && reported.rttMs > 0 &&
               reported.cumulativeLost == uint32_t(lost);
    }));

    ASSERT_EQ(rtpRtcp.SendApplicationDefinedRTCPPacket(caller.channel, 1, 0x54455354, rtc::asBytes("rtcp")), 0);
    ASSERT_EQ(rtpRtcp.SendApplicationDefinedRTPExtension(caller.channel, 2, rtc::asBytes("rtp"), 1), 0);
    ASSERT_EQ(engine->codec().SetApplicationData(caller.channel, 3, rtc::asBytes("zoomed"), 1, false), 0);
    ASSERT_TRUE(film(caller, [&] { return observer.items.lock()->size() >= 2; }));
    EXPECT_FALSE(observer.items.lock()->contains(3)) << "it waits for its clipping";
    Clipping clipping{0.9f, -1, 0.5f};
    ASSERT_EQ(engine->capture().SetClipping(caller.capture, clipping, true), 0);
    EXPECT_EQ(clipping, (Clipping{0.5f, 0, 0.5f}));
    ASSERT_TRUE(film(caller, [&] { return observer.items.lock()->size() == 3; }));
    EXPECT_EQ(*observer.items.lock(), (std::map<int, std::string>{{1, "rtcp"}, {2, "rtp"}, {3, "zoomed"}}));
}

TEST_F(EngineTest, APeerThatNeverAsksGetsAKeyFrameOnceALossStays) {
    for (const bool nack : {false, true}) {
        SCOPED_TRACE(nack);
        std::atomic<bool> outage = false;
        std::atomic<int> lost = 0;
        Station callee(*engine, "callee", plainCodec(320, 180, 300));
        Station caller(*engine, "caller", plainCodec(320, 180, 300));
        for (const Station* station : {&callee, &caller})
            engine->rtpRtcp().SetNACKStatus(station->channel, nack);
        callee.sendTo(caller);
        caller.sendTo([&](rtc::ByteSpan packet, uint32_t) {
            outage && !rtp::isRtcp(packet) ? void(++lost) : callee.receive(packet);
        });
        ASSERT_TRUE(film(caller, [&] { return callee.shownCount() > 0; }));
        outage = true;
        ASSERT_TRUE(film(caller, [&] { return lost >= 100; })) << "what is repeated is lost too";
        outage = false;
        const int before = callee.shownCount();
        EXPECT_TRUE(film(caller, [&] { return callee.shownCount() > before + 10; }));
    }
}

TEST_F(EngineTest, AVp8ReceiverAcknowledgesLongReferencesAndAsksForKeyFramesInTwoWays) {
    VideoCodec codec = vp8Codec(320, 180, 300);
    codec.vp8 = {.pictureLossIndication = true, .rpsi = true};
    Station callee(*engine, "callee", codec);
    Station caller(*engine, "caller", codec);
    Guarded<rtp::RtcpCompound> said;
    caller.sendTo(callee);
    callee.sendTo([&](rtc::ByteSpan packet, uint32_t) {
        if (const auto compound = rtp::isRtcp(packet) ? rtp::RtcpCompound::parse(packet) : std::nullopt) {
            const auto all = said.lock();
            all->referenceSelection =
                compound->referenceSelection ? compound->referenceSelection : all->referenceSelection;
            if (compound->pictureLoss && compound->fullIntraRequest)
                all->pictureLoss = compound->pictureLoss;
        }
    });
    engine->rtpRtcp().SetKeyFrameRequestMethod(callee.channel, KeyFrameRequestMethod::Fir);
    ASSERT_TRUE(film(caller, [&] { return said.lock()->referenceSelection.has_value(); }));
    EXPECT_EQ(said.lock()->referenceSelection->payloadType, Vp8PayloadType);
    EXPECT_EQ(said.lock()->referenceSelection->picture.size(), 2u);
    EXPECT_EQ(engine->rtpRtcp().RequestKeyFrame(callee.channel), 0);
    EXPECT_TRUE(film(caller, [&] { return said.lock()->pictureLoss.has_value(); }));
}

TEST_F(EngineTest, SilenceIsReported) {
    rtc::DrivenClock clock;
    Station viewer(*engine, "viewer", plainCodec(160, 90, 100));
    Station sender(*engine, "sender", plainCodec(160, 90, 100));
    // RTCP would time out as well.
    sender.sendTo([&](rtc::ByteSpan packet, uint32_t) {
        if (!rtp::isRtcp(packet))
            viewer.receive(packet);
    });
    engine->network().RegisterObserver(viewer.channel, observer);
    engine->network().SetPacketTimeoutNotification(viewer.channel, true, 20, 5);
    engine->render().RegisterRenderObserver(viewer.channel, observer);
    const auto told = [&](size_t count) {
        return eventually([&] { return observer.timeouts.lock()->size() == count; });
    };

    sender.feed(flatPicture(160, 90, 50));
    ASSERT_TRUE(told(1));
    clock.advance(5s);
    ASSERT_TRUE(told(2));
    clock.advance(15s);
    ASSERT_TRUE(told(3)) << testing::PrintToString(*observer.timeouts.lock());
    sender.feed(flatPicture(160, 90, 50));
    ASSERT_TRUE(told(4));
    using enum PacketTimeoutKind;
    EXPECT_EQ(*observer.timeouts.lock(), (std::vector{FirstPacket, Paused, TimedOut, PacketsAgain}));
    EXPECT_TRUE(eventually([&] { return observer.zeroRates >= 2; }, [&] { clock.advance(1s); }));
}

TEST_F(EngineTest, ThePushComposesAViewedAndACapturedChannelIntoBareUnits) {
    struct Push : ViENalTransport {
        bool sendNalUnit(int, rtc::ByteSpan unit, uint32_t, bool last) override {
            EXPECT_TRUE(h264::isSlice(h264::nalType(unit[0])) ? last : unit.size() <= 50);
            h264::appendWithStartCode(frame, unit);
            if (last)
                *picture.lock() = decoder.decode(std::exchange(frame, {})).value();
            return true;
        }
        rtc::Bytes frame;
        h264::Decoder decoder;
        Guarded<I420Frame> picture;
    } push;
    VideoCodec codec = roomCodec(1);
    codec.width = 848;
    codec.height = 480;
    codec.startBitrate = codec.maxBitrate = 600;
    codec.svc.layoutMode = 3;
    Station viewer(*engine, "viewer", plainCodec(360, 360, 600));
    Station remote(*engine, "remote", plainCodec(360, 360, 600));
    Station own(*engine, "own", plainCodec(160, 90, 100));
    Station pusher(*engine, "pusher", codec);
    remote.sendTo(viewer);
    engine->capture().DisconnectCaptureDevice(pusher.channel);
    engine->codec().RegisterSendTransport(pusher.channel, push);
    engine->codec().SendKeyFrame(pusher.channel);
    ASSERT_EQ(engine->base().ConnectOtherChannel(viewer.channel, pusher.channel, 1), 0);
    ASSERT_EQ(engine->base().ConnectOtherChannel(own.channel, pusher.channel, 1), 0);

    const Portrait bob("Bob", 360, 360);
    const auto composed = [&] { return *push.picture.lock(); };
    ASSERT_TRUE(film(remote, [&] {
        own.feed(bob.frameAt(0));
        return shows(composed(), "Ann") && shows(composed(), "Bob");
    }));
    EXPECT_EQ(composed().width(), 848);
    engine->base().DeleteChannel(own.channel);
    EXPECT_TRUE(eventually([&] { return !shows(composed(), "Bob") && shows(composed(), "Ann"); }));
}

TEST_F(EngineTest, ADumpPlaysBackAndASnapshotShowsIt) {
    const TempDir folder;
    Station sender(*engine, "sender", plainCodec(320, 180, 300));
    Station viewer(*engine, "viewer", plainCodec(320, 180, 300));
    const std::string dump = folder / "sent.rtpdump";
    ASSERT_EQ(engine->rtpRtcp().StartRTPDump(sender.channel, dump, RtpDirection::Sent), 0);
    VideoDataCounters counters;
    ASSERT_TRUE(film(sender, [&] {
        return engine->rtpRtcp().GetRTPStatistics(sender.channel, counters) == 0 && counters.packetsSent > 20;
    }));
    engine->base().StopSend(sender.channel);
    engine->rtpRtcp().StopRTPDump(sender.channel, RtpDirection::Sent);

    const std::string snapshot = folder / "snapshot.jpg";
    EXPECT_NE(engine->file().GetRenderSnapshot(viewer.channel, snapshot, PictureFileType::Jpeg), 0);
    ASSERT_EQ(engine->file().StartPlayingRtpFile(viewer.channel, dump), 0);
    ASSERT_TRUE(eventually([&] { return viewer.shownCount() > 0; }));
    ASSERT_EQ(engine->file().GetRenderSnapshot(viewer.channel, snapshot, PictureFileType::Jpeg), 0);
    EXPECT_TRUE(shows(readPicture(snapshot, PictureFileType::Jpeg), "Ann"));
}

TEST_F(EngineTest, FailuresTellTheirCause) {
    Station station(*engine, "camera", plainCodec(160, 90, 100));
    const int channel = station.channel;
    int id = 0;
    const std::vector<std::pair<ViEError, std::function<int()>>> calls{
        {ViEAlreadySending, [&] { return engine->base().StartSend(channel); }},
        {ViEAlreadyReceiving, [&] { return engine->base().StartReceive(channel); }},
        {ViERendererExists, [&] { return engine->render().AddRenderer(channel); }},
        {ViECaptureAlreadyConnected, [&] { return engine->capture().ConnectCaptureDevice(station.capture, channel); }},
        {ViECaptureAlreadyStarted, [&] { return engine->capture().StartCapture(station.capture, {}); }},
        {ViECaptureAlreadyAllocated, [&] { return engine->capture().AllocateCaptureDevice("camera", id); }},
        {ViEColorEnhancementAlreadyOff, [&] { return engine->imageProcess().EnableColorEnhancement(channel, false); }},
        {ViEInvalidChannel, [&] { return engine->codec().SendKeyFrame(-1); }},
        {ViEInvalidCodec, [&] { return engine->codec().SetSendCodec(channel, plainCodec(0, 90, 100), true); }},
        {ViEInvalidArgument, [&] { return engine->render().SetRenderUniqueId(channel, std::string(512, 'n')); }},
        {ViENetworkError, [&] { return engine->network().SetLimit(channel, {}); }},
    };
    for (const auto& [error, call] : calls) {
        EXPECT_EQ(call(), -1) << error;
        EXPECT_EQ(engine->base().LastError(), error);
        EXPECT_EQ(engine->base().LastError(), ViENoError);
    }
    EXPECT_EQ(id, station.capture);

    std::shared_ptr<ViEExternalCapture> sink;
    ASSERT_EQ(engine->capture().AllocateExternalCaptureDevice(id, sink), 0);
    engine->capture().StartCapture(id, {});
    const rtc::Bytes rgb(16 * 16 * 3);
    EXPECT_EQ(sink->IncomingFrame(rgb, 16, 16, RawVideoType::Rgb24, 0), 0);
    EXPECT_EQ(sink->IncomingFrame(rgb, 16, 18, RawVideoType::Rgb24, 0), -1);
    engine->capture().ReleaseCaptureDevice(id);
    EXPECT_EQ(sink->IncomingFrame(rgb, 16, 16, RawVideoType::Rgb24, 0), -1);
}

TEST_F(EngineTest, WhatFailsForWantOfAThreadSucceedsLater) {
    const Station station(*engine, "camera", plainCodec(160, 90, 100));
    engine->base().StopSend(station.channel);
    int channel = 0;
    {
        const NoThreads exhausted;
        EXPECT_EQ(engine->base().StartSend(station.channel), -1);
        EXPECT_EQ(engine->base().LastError(), ViENoThread);
        EXPECT_EQ(engine->base().CreateChannel(channel), -1);
    }
    EXPECT_EQ(engine->base().StartSend(station.channel), 0);
    EXPECT_EQ(engine->base().CreateChannel(channel), 0);
}

TEST(ViEEncoder, ComposesNoMorePicturesForASleepOfTheMachine) {
    rtc::DrivenClock clock;
    VideoLink link(1, {});
    ChannelObservers observers;
    ViEEncoder encoder(1, link, observers);
    std::atomic<int> composed = 0;
    const auto counter = encoder.pictures().subscribe({[&](const Picture&) { ++composed; }});
    VideoCodec codec = roomCodec(1);
    codec.svc.layoutMode = Compositor::Strip;
    encoder.setCodec(codec, true);
    encoder.ConnectSource(2, true);
    ASSERT_TRUE(encoder.start());

    for (int due = 1; due <= 5; ++due) {
        clock.advance(due == 1 ? 8h : std::chrono::milliseconds(1000 / codec.maxFrameRate + 1));
        ASSERT_TRUE(eventually([&] { return composed >= due; }));
    }
    EXPECT_EQ(composed, 5);
}

TEST_F(EngineTest, ChannelsComeAndGoWhileMediaFlows) {
    const std::jthread camera([](const std::stop_token& stop) {
        for (uint8_t luma = 0; !stop.stop_requested(); std::this_thread::sleep_for(2ms), ++luma)
            for (const char* source : {"a", "b"})
                inputFrame(source, flatPicture(160, 90, luma));
    });
    VideoCodec composing = roomCodec(1);
    composing.svc.layoutMode = 4;
    Station pusher(*engine, "pusher", composing);
    for (int round = 0; round < 20; ++round) {
        std::optional<Station> a(std::in_place, *engine, "a", plainCodec(160, 90, 100));
        Station b(*engine, "b", plainCodec(160, 90, 100));
        a->sendTo(b);
        b.sendTo(*a);
        for (const int channel : {a->channel, b.channel}) {
            engine->rtpRtcp().SetHybridNACKFECStatus(channel, true, RedPayloadType, FecPayloadType, -1, -1);
            engine->rtpRtcp().SetTMMBRStatus(channel, true);
            engine->rtpRtcp().SetKeyFrameRequestMethod(channel, KeyFrameRequestMethod::Pli);
            engine->base().ConnectOtherChannel(channel, pusher.channel, channel == b.channel ? MainRelayKind : 1);
            engine->codec().SetSendCodec(channel, plainCodec(128, 72, 200), true);
        }
        ASSERT_TRUE(eventually([&] { return a->shownCount() > 0 && b.shownCount() > 0; }));
        if (round % 2 == 0)
            a.reset();
    }
}

} // namespace
} // namespace qivmme
