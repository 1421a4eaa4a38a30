// Two streams that carry a picture as those of a call do: "H264", with RTCP.

#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/mme/Mme.h"
#include "rtc/mvc/MvcStreams.h"
#include "rtc/mvd/Module.h"
#include "tests/rtc/mvd/VideoRig.h"
#include "tests/support/NoThreads.h"
#include "tests/support/Program.h"

namespace rtc::mvd {
namespace {

int suspendAll() {
    return enter().run([](MvdwEngine& engine) { return engine.SuspendAllStrm(); }).result();
}

Wire::Filter losingEveryTenth() {
    return [count = 0](const Packet& packet) mutable { return !packet.isRtp || ++count % 10 != 0; };
}

class Call : public Video {
protected:
    void open(bool defer = false) {
        openPair(defer);
        chooseH264(sender);
        chooseH264(receiver);
    }

    void onBoth(const std::function<int(MVD_STREAM_ID)>& setter) {
        EXPECT_OK(setter(sender));
        EXPECT_OK(setter(receiver));
    }

    static int protect(MVD_STREAM_ID id, uint8_t keyByte = 7) {
        const SrtpPolicy policy{.key = Bytes(30, keyByte)};
        return Mvdw_SrtpSetSend(id, policy) | Mvdw_SrtpSetRecv(id, policy) | Mvdw_SrtpEnableSend(id, true) |
               Mvdw_SrtpEnableRecv(id, true);
    }

    int number(MVD_STREAM_ID id, size_t rowNumber) { return parseNumber<int>(row(id, rowNumber)).value_or(-1); }
};

TEST_F(Call, APictureArrivesAndIsReportedOn) {
    open();
    startPair();
    ASSERT_TRUE(sees("Ann"));
    EXPECT_EQ(awaitEvent(MVD_EVNT_RECV_CODEC, receiver).value().codec.iPayload, 100u);
    EXPECT_EQ(awaitEvent(MVD_EVNT_RECV_PICTURE, receiver).value().width, 320u);
    EXPECT_TRUE(awaitEvent(MVD_EVNT_CAPTURE_RATE, sender, [](const MvdEvnt& event) { return event.value > 0; }));
    EXPECT_TRUE(awaitEvent(MVD_EVNT_QUALITY, sender, [](const MvdEvnt& event) { return event.value > 0; }));

    MvdSessionReport report;
    ASSERT_TRUE(
        runtime.runUntil([&] { return Mvd_GetSessionReport(receiver, report) == ZOS_OK && report.receivedBitRate; }));
    EXPECT_EQ(report.codecName, "H264");
    EXPECT_EQ(report.decodedHeight, 180u);
    EXPECT_EQ(report.lossPerMille, 0u);
    EXPECT_EQ(row(sender, 7), "320x180");
    EXPECT_EQ(support::valueInRow(Mvd_GetRecvStats(receiver), 4), "320x180");

    ASSERT_OK(Mvd_TptSetSend(sender, false));
    EXPECT_TRUE(awaitEvent(MVD_EVNT_RENDER_RATE, receiver, [](const MvdEvnt& event) { return event.value == 0; }));
    ASSERT_OK(Mvd_TptSetSend(sender, true));
    EXPECT_TRUE(sees("Ann"));
}

TEST_F(Call, WithoutAThreadSendingFailsUntilItIsTriedAgain) {
    open();
    ASSERT_OK(Mvd_ProcStart(receiver));
    {
        const support::NoThreads exhausted;
        EXPECT_EQ(Mvd_ProcStart(sender), ZOS_FAILED);
        EXPECT_EQ(Mvd_TptSetSend(sender, true), ZOS_FAILED);
    }
    EXPECT_OK(Mvd_TptSetSend(sender, true));
    EXPECT_TRUE(sees("Ann"));
}

TEST_F(Call, StreamsWithSocketsOfTheirOwnCarryIt) {
    const auto openOnFreePort = [&](MVD_STREAM_ID& id) {
        // Another program may take the port first.
        for (;;)
            if (const uint32_t port = support::freeUdpPortPair(); Mvd_Open("127.0.0.1", port, id) == ZOS_OK)
                return port;
    };
    const uint32_t senderPort = openOnFreePort(sender);
    ASSERT_OK(Mvd_SetRmtAddr(sender, "127.0.0.1", openOnFreePort(receiver)));
    ASSERT_OK(Mvd_SetRmtAddr(receiver, "127.0.0.1", senderPort));
    ASSERT_OK(Mvd_SetUniqueName(receiver, "screen"));
    ASSERT_OK(Mvd_CaptureAttach(sender, "Ann"));
    chooseH264(sender);
    chooseH264(receiver);
    startPair();
    EXPECT_TRUE(sees("Ann"));
}

TEST_F(Call, ATenthLostIsRepairedByRepeats) {
    open();
    onBoth([](MVD_STREAM_ID id) { return Mvd_TptEnableFir(id, false); });
    startPair();
    ASSERT_TRUE(sees("Ann", 1));
    forward.leadTo(receiver, losingEveryTenth());
    EXPECT_TRUE(sees("Ann", 40)) << "no key frame comes, so every lost packet has to";
}

TEST_F(Call, ATenthLostReadsAsTenPercentAtBothEnds) {
    open();
    onBoth([](MVD_STREAM_ID id) { return Mvd_TptEnableNack(id, false) | Mvd_TptSetMtu(id, 300); });
    forward.leadTo(receiver, losingEveryTenth());
    startPair();
    // Over a window with few packets the share scatters.
    const auto isAboutTen = [](int percent) { return percent >= 8 && percent <= 12; };
    ASSERT_TRUE(runtime.runUntil([&] {
        return number(receiver, 13) > 150 && isAboutTen(number(receiver, 15)) && isAboutTen(number(sender, 4));
    })) << row(receiver, 15)
        << " and " << row(sender, 4);

    MvdSessionReport report;
    ASSERT_OK(Mvd_GetSessionReport(receiver, report));
    EXPECT_NEAR(report.lossPerMille, 100, 10);
    EXPECT_LE(report.quality, 4u);
}

TEST_F(Call, TheRateRisesOnAGoodPathAndTheNextStreamStartsFromWhatThePeerAllowed) {
    openPair();
    chooseH264(receiver);
    chooseH264(sender);
    ASSERT_OK(Mvd_SetCdc(sender, {100, "H264", 60'000, 30, 320, 180}) | Mvd_SetSendPayload(sender, 100));
    Mme_CfgSetUint("video.ars.br.ref", 1);
    startPair();
    EXPECT_TRUE(runtime.runUntil([&] {
        const std::string rates = row(sender, 8);
        return parseNumber<int>(rates.substr(rates.find('/') + 1)) > 75;
    }));
    // The rate may rise on a loss report alone. The sender confirms the peer's limit with a TMMBN (RFC 5104).
    const auto confirmsLimit = [](const Packet& packet) {
        return !packet.isRtp && !std::ranges::search(packet.bytes, Bytes{0x84, 205, 0, 4}).empty();
    };
    EXPECT_TRUE(runtime.runUntil([&] { return std::ranges::any_of(forward.takeSent(), confirmsLimit); }));
    ASSERT_OK(Mvd_Close(sender));
    EXPECT_GT(Mme_CfgGetUint("video.ars.br.ref"), 1);
}

TEST_F(Call, SrtpHidesThePictureFromWhoeverHasAnotherKey) {
    open();
    onBoth([](MVD_STREAM_ID id) { return protect(id); });
    startPair();
    ASSERT_TRUE(sees("Ann"));
    EXPECT_EQ(row(sender, 35), "on");

    MVD_STREAM_ID stranger = MVD_STREAM_NONE;
    const Viewer strangersScreen("stranger");
    ASSERT_OK(Mvd_OpenE(sendNowhere, false, stranger));
    chooseH264(stranger);
    ASSERT_OK(protect(stranger, 8) | Mvd_SetUniqueName(stranger, "stranger") | Mvd_ProcStart(stranger));
    for (const Packet& packet : forward.takeSent())
        Mvd_TptRecvData(stranger, packet.bytes);
    ASSERT_TRUE(runtime.runUntil([&] { return runtime.logged("SrtpDecrypt stream <3> failed"); }));
    ASSERT_TRUE(sees("Ann"));
    EXPECT_EQ(strangersScreen.pictures(), 0u);
}

TEST_F(Call, AResumedStreamHasAllItsSettingsAgain) {
    open();
    onBoth([](MVD_STREAM_ID id) {
        return protect(id) | Mvd_TptSetMtu(id, 400) | Mvd_RedSetEnable(id, true) | Mvd_RedSetPayload(id, 110, 111) |
               Mvd_RtpSetExt(id, 0, 9);
    });
    startPair();
    ASSERT_TRUE(sees("Ann"));

    ASSERT_OK(suspendAll());
    forward.takeSent();
    MvdSessionReport report;
    EXPECT_EQ(Mvd_GetSessionReport(sender, report), ZOS_FAILED);
    ASSERT_OK(Mvd_ResumeAllStrm());
    ASSERT_TRUE(sees("Ann"));

    int withElement = 0;
    for (const Packet& packet : forward.takeSent()) {
        EXPECT_LE(packet.bytes.size(), 400u + 14) << "with its authentication tag";
        if (packet.isRtp && (packet.bytes[0] & 0x10) != 0)
            withElement += packet.bytes[16] >> 4 == 9;
    }
    EXPECT_GT(withElement, 0);
    EXPECT_EQ(row(sender, 41), "on|110|111");
}

TEST_F(Call, ADeferredStreamStartsOnResumptionUnlessItWasStoppedMeanwhile) {
    open(true);
    onBoth([](MVD_STREAM_ID id) { return Mvd_RUdpSetEnable(id, true); });
    Mme_CfgSetUint("video.ars.br.ref", 180);
    startPair();
    Wire idleWire;
    MVD_STREAM_ID stopped = MVD_STREAM_NONE;
    ASSERT_OK(Mvd_OpenEL(idleWire.entrance(), true, stopped));
    ASSERT_OK(Mvd_CaptureAttach(stopped, "Ann") | Mvd_ProcStart(stopped) | Mvd_ProcStop(stopped));

    ASSERT_OK(Mvd_ResumeAllStrm());
    EXPECT_TRUE(sees("Ann"));
    EXPECT_TRUE(runtime.runUntil([&] { return row(sender, 8).ends_with("/180"); })) << row(sender, 8);
    EXPECT_TRUE(std::ranges::none_of(idleWire.takeSent(), &Packet::isRtp));
    EXPECT_OK(Mvd_Close(stopped));
}

TEST_F(Call, ItAllWorksAgainAfterAStopWithMediaFlowing) {
    for (int run = 0; run < 3; ++run) {
        open();
        startPair();
        ASSERT_TRUE(sees("Ann", 3)) << run;
        std::jthread opener([] {
            for (MVD_STREAM_ID id = 0; Mvd_OpenE(sendNowhere, false, id) == ZOS_OK; Mvd_Close(id)) {
                Mvd_CaptureAttach(id, "Ann");
                Mvd_RelayAttach(id, 2, MVD_RELAY_TILE);
                Mvd_ProcStart(id);
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
            }
        });
        EXPECT_TRUE(sees("Ann", 5)) << run;
        std::jthread(Mvd_Stop).join();
        opener.join();
        ASSERT_OK(Mvd_Start());
    }
}

TEST_F(Call, AListenerMayCloseTheStreamAndRemoveItself) {
    open();
    int calls = 0;
    const auto closeAndLeave = [&](const MvdEvnt& event) {
        ++calls;
        EXPECT_OK(Mvd_Close(event.streamId));
        EXPECT_OK(Mvd_EvntRemoveCallback(&calls));
    };
    ASSERT_OK(Mvd_TptSetSend(sender, false));
    ASSERT_OK(Mvd_EvntAddCallback(&calls, closeAndLeave, Mvd_EvntBit(MVD_EVNT_RENDER_RATE)));
    EXPECT_EQ(Mvd_EvntAddCallback(&calls, closeAndLeave, 0), ZOS_FAILED);
    ASSERT_OK(Mvd_ProcStart(receiver));
    ASSERT_TRUE(runtime.runUntil([&] { return calls == 1; }));
    EXPECT_FALSE(Mvd_GetStatistics(receiver));
    EXPECT_EQ(std::ranges::count(events, MVD_EVNT_RENDER_STARTED, &MvdEvnt::id), 0) << "a closed stream raises no more";
}

TEST_F(Call, AStreamIsTiedToAVoiceStreamThatExists) {
    open();
    MVC_STREAM_ID voice = 0;
    ASSERT_OK(Mme_CfgSetSyncAudio(true) | Mvc_OpenE(sendNowhere, false, voice));
    EXPECT_EQ(Mvd_SetAudioSync(receiver, voice + 1), ZOS_FAILED);
    EXPECT_OK(Mvd_SetAudioSync(receiver, voice));
    EXPECT_TRUE(runtime.logged("SetAudioSync connect audio channel returns 0."));
    startPair();
    EXPECT_TRUE(sees("Ann")) << "a voice stream that stays silent holds no picture back";
}

TEST_F(Call, KeyFramesComeByTheClock) {
    open();
    ASSERT_OK(Mvd_TptSetKeyInterval(sender, 200));
    startPair();
    EXPECT_TRUE(runtime.runUntil([&] {
        const std::string frames = support::valueInRow(Mvd_GetSentStats(sender), 3);
        return parseNumber<int>(frames.substr(frames.find('/') + 1)) >= 4;
    }));
}

TEST_F(Call, AnRtcpAppPacketReachesTheListener) {
    open();
    startPair();
    const Bytes data{1, 2, 3, 4};
    ASSERT_OK(Mvd_RtcpAppSend(sender, 5, 0x41424344, data));
    const auto event = awaitEvent(MVD_EVNT_RTCP_APP, receiver, [](const MvdEvnt& each) { return each.subtype == 5; });
    EXPECT_EQ(event.value().name, 0x41424344u);
    EXPECT_EQ(event->data, data);
}

TEST_F(Call, TheReceiverZoomsTheSendersCamera) {
    open();
    const Sitter bob("Bob");
    ASSERT_OK(Mvd_CaptureAttach(receiver, "Bob"));
    onBoth([](MVD_STREAM_ID id) { return Mvd_RicSetRtpExt(id, 13); });
    startPair();
    ASSERT_OK(Mvd_RicSetEnable(receiver, true));
    // The rate byte that the peer's sender puts into the same extension is none of these events.
    EXPECT_THAT(awaitEvent(MVD_EVNT_IMAGE_CONTROL, receiver).value().data, testing::ElementsAre(0, 0, 255));

    // Late repeats of the first report may still arrive, and count as the answer; so the gesture is repeated.
    const auto zoomIn = [](MvdStream& stream) { return stream.imageControl().RicSetParm({0.5f, 0.5f, 4}); };
    std::optional<MvdEvnt> report;
    do {
        ASSERT_OK(callStream(receiver, zoomIn).result());
        report = awaitEvent(MVD_EVNT_IMAGE_CONTROL, receiver);
    } while (report.value().data[2] == 255);
    EXPECT_THAT(report->data, testing::ElementsAre(95, 95, 63));
    EXPECT_TRUE(runtime.runUntil([&] { return qivmme::FrameStamp::findAll(screen.last()).empty(); }))
        << "the stamp on the wall is out of view";
}

TEST_F(Call, TheApplicationMayBeTheSource) {
    open();
    ASSERT_OK(Mvd_CaptureDetach(sender));
    ASSERT_OK(
        callStream(sender, [](MvdStream& stream) { return stream.sources().ExtCaptureStart(320, 180); }).result());
    startPair();
    const qivmme::Portrait portrait("Eve", 320, 180);
    const auto push = [&](MvdStream& stream) {
        return stream.sources().ExtCapture(320, 180, portrait.frameAt(0).bytes(), ExternalCapture::I420, 0);
    };
    EXPECT_TRUE(
        runtime.runUntil([&] { return callStream(sender, push).result() == ZOS_OK && screen.picturesOf("Eve") > 3; }));
}

} // namespace
} // namespace rtc::mvd
