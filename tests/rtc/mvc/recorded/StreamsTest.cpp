#include "rtc/mvc/MvcForVideo.h"
#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using Streams = RecordedVoice;

TEST_F(Streams, TheLowestFreeIdIsHandedOutUpTo160) {
    for (MVC_STREAM_ID id = 1; id <= 160; ++id)
        ASSERT_EQ(open(true), id);
    EXPECT_EQ(open(true), MVC_STREAM_NONE);
    EXPECT_TRUE(runtime.logged("Open get stream."));
    Mvc_Close(7);
    EXPECT_EQ(Mvc_SetSend(7, true), ZOS_FAILED);
    EXPECT_TRUE(runtime.logged("SetSend invalid id."));
    EXPECT_EQ(open(), 7u);
}

TEST_F(Streams, AFailedOpenLeavesNeitherAChannelNorAnId) {
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    for (const char* ip : {"10.0.0.256", "1.2.3", "1.2.3.4.5", "1..3.4", "0001.2.3.4", "localhost"})
        EXPECT_EQ(Mvc_Open(ip, 5000, id), ZOS_FAILED) << ip;
    EXPECT_EQ(Mvc_Open("127.0.0.1", 65536, id), ZOS_FAILED);

    engine->refused = {"SetLocalReceiver"};
    EXPECT_EQ(Mvc_Open("127.0.0.1", 5000, id), ZOS_FAILED);
    EXPECT_EQ(takeCalls().back(), "DeleteChannel(0)");
    EXPECT_EQ(open(), 1u);
}

TEST_F(Streams, ClosingStopsEverythingBeforeTheChannelGoes) {
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    Mvc_OpenEN([](MVC_STREAM_ID, rtc::ByteSpan, uint32_t) { return ZOS_OK; }, false, id);
    engine->counters = {.bytesSent = 1000, .packetsSent = 10, .bytesReceived = 500, .packetsReceived = 5};
    takeCalls();
    Mvc_Close(id);
    pass(10s);

    EXPECT_THAT(takeCalls(),
                ElementsAre("StopRecordingPlayout(0)", "DeRegisterRTCPObserver(0)", "StopPlayout(0)", "StopListen(0)",
                            "StopSend(0)", "DeRegisterExternalTransport(0)", "DeleteChannel(0)"));
    EXPECT_THAT(events, IsEmpty());
    open();
    EXPECT_EQ(voice().streams.GetTotalTraffic(false).sentBytes, 2800u);
    EXPECT_EQ(voice().streams.GetTotalTraffic(true).receivedBytes, 700u);
    EXPECT_EQ(voice().streams.GetTotalTraffic(true).receivedBytes, 0u);
}

TEST_F(Streams, ASuspendedStreamKeepsItsSettingsAndTheResumptionReplaysThemInOrder) {
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    takeCalls();
    voice().streams.Open(rtc::mvc::LocalAddress{"127.0.0.1", 5000}, true, id);
    auto& parts = stream(id);
    parts.media.DtmfSend(0, 100, false);
    Mvc_SetPlay(id, true);
    Mvc_SetRec(id, true);
    Mvc_SetRecv(id, true);
    Mvc_SetSend(id, true);
    Mvc_RedEnable(id, true, 121);
    Mvc_SetSendPayload(id, 116);
    parts.network.TosSetSend(46);
    Mvc_EncryptEnable(id, 1, true);
    Mvc_IndicateAudioLevel(id, true, true, 3);
    parts.network.JitbufSetParmX({60, 50});
    Mvc_TptSetLimit(id, 10, 20, 0, 0, 0, 0, 0);
    parts.processing.MicSetScale(2);
    Mvc_SpkSetScale(id, 0);
    Mvc_DspSetVadEnable(id, true);
    Mvc_DspSetRxAgcTgt(id, 9);
    Mvc_DspSetRxAgcEnable(id, true);
    Mvc_DspSetRxAnrEnable(id, true);
    Mvc_RtcpEnableMux(id, true);
    Mvc_SetRmtAddr(id, "127.0.0.1", 4000);
    EXPECT_EQ(Mvc_RecPlayStart(id, "a.aac", MVC_FILE_AAC), ZOS_FAILED);
    ASSERT_THAT(takeCalls(), IsEmpty());

    Mvc_ResumeAllStrm();

    Calls calls = takeCalls();
    std::erase_if(calls, [](const std::string& call) { return call.starts_with("SetRecPayloadType"); });
    // clang-format off
    EXPECT_EQ(calls, (Calls{
        "CreateChannel()", "SetPacketTimeoutNotification(0,1,20,0)", "SetLocalReceiver(0,5000,5001)",
        "RegisterRTCPObserver(0)", "SetRTPKeepaliveStatus(0,0,125,15)", "SetSendDestination(0,4000)",
        "EnableRtcpMux(0,1)", "SetRxNsStatus(0,1,3)", "SetRxAgcStatus(0,1,3)", "SetRxAgcConfig(0,9)",
        "SetVADStatus(0,1)", "SetChannelOutputVolumeScaling(0,0)", "SetChannelInputVolumeScaling(0,2)", "SetLimit(0)",
        "SetJitterBuffer(0,60,50)", "SetRTPAudioLevelIndicationStatus(0,1,3,1)", "RegisterExternalEncryption(0)",
        "SetSendTOS(0,46)", "SetSendTelephoneEventPayloadType(0,108)",
        "SetSendCodec(0,opus/116,320,24000)", "SetOpusMode(0,0)", "SetFECStatus(0,1,121)", "SetNACKFECStatus(0,0)",
        "SetAudioArs(0,0,1)", "SetVADStatus(0,1)", "SetRxAgcStatus(0,1,0)", "SetRxAgcConfig(0,9)",
        "SetFECStatus(0,1,121)", "StartSend(0)", "StartReceive(0)", "SetPacketTimeoutNotification(0,1,20,0)",
        "SetInputMute(0,0)", "StartPlayout(0)", "SendTelephoneEvent(0,0,1,180,10)"}));
    // clang-format on

    parts.media.DtmfSend(5, 100, false);
    voice().streams.SuspendAllStrm();
    takeCalls();
    Mvc_ResumeAllStrm();
    EXPECT_EQ(takeCalls().back(), "StartPlayout(1)") << "no digit is sent twice";
}

TEST_F(Streams, AResumptionEndsAtItsFirstFailureAndDoesNotHinderTheOthers) {
    const MVC_STREAM_ID failing = open(true);
    Mvc_SetSend(failing, true);
    Mvc_SetPlay(failing, true);
    Mvc_SetPlay(open(true), true);
    engine->refused = {"StartSend"};

    EXPECT_EQ(Mvc_ResumeAllStrm(), ZOS_OK);
    EXPECT_TRUE(runtime.logged("ResumeStrm ResumeStrm->SetSend. Error 1."));
    EXPECT_THAT(takeCalls(), testing::AllOf(Not(Contains("StartPlayout(0)")), Contains("StartPlayout(1)")));
    Mvc_ResumeAllStrm();
    EXPECT_THAT(takeCalls(), IsEmpty());
}

TEST_F(Streams, TheEncryptionIsRegisteredWhileAnyLayerIsOn) {
    const MVC_STREAM_ID id = open();
    takeCalls();
    Mvc_EncryptEnable(id, 1, true);
    Mvcw_SrtpEnableSend(id, true);
    Mvc_EncryptEnable(id, 1, false);
    EXPECT_EQ(Mvc_EncryptEnable(id, 3, true), ZOS_FAILED);
    EXPECT_THAT(takeCalls(), ElementsAre("RegisterExternalEncryption(0)"));
    Mvcw_SrtpEnableSend(id, false);
    EXPECT_THAT(takeCalls(), ElementsAre("DeRegisterExternalEncryption(0)"));
}

TEST_F(Streams, TheEnginesNotificationsBecomeEventsOfTheStreamThatStillHasTheChannel) {
    using enum qivmme::VoiceEvent;
    const MVC_STREAM_ID closed = open();
    const MVC_STREAM_ID id = open();
    for (const auto event : {FirstPacket, RtpTimedOut, PacketsAgain, RtcpTimedOut, qivmme::VoiceEvent(8098)}) {
        engine->observer->onVoiceEvent(0, event);
        engine->observer->onVoiceEvent(1, event);
    }
    engine->observer->onVoiceEvent(-1, RecordingDeviceFailed);
    Mvc_Close(closed);
    EXPECT_THAT(events, IsEmpty());
    pass(0ms);

    EXPECT_THAT(events, ElementsAre(MvcEvnt{MVC_EVNT_RECV_STARTED, id}, MvcEvnt{MVC_EVNT_RECV_TIMEOUT, id},
                                    MvcEvnt{MVC_EVNT_RECV_AGAIN, id}, MvcEvnt{MVC_EVNT_RTCP_TIMEOUT, id},
                                    MvcEvnt{MVC_EVNT_INPUT_ERROR, MVC_STREAM_NONE, ~0u}));
}

TEST_F(Streams, VideoLearnsTheChannelForAsLongAsThereIsOne) {
    open();
    const MVC_STREAM_ID id = open();
    qivmme::VoiceEngine* found = nullptr;
    int channel = 0;
    EXPECT_EQ(Mvcw_GetVoeChannel(id, found, channel), ZOS_OK);
    EXPECT_EQ(std::pair(found, channel), std::pair(static_cast<qivmme::VoiceEngine*>(engine), 1));
    Mvc_Close(id);
    Mvcw_GetVoeChannel(id, found, channel);
    EXPECT_EQ(channel, -1);
    Mvc_Stop();
    EXPECT_EQ(Mvcw_GetVoeChannel(id, found, channel), ZOS_FAILED);
}

TEST_F(Streams, WithoutAnEngineTheModuleDoesNotStart) {
    Mvc_Stop();
    EXPECT_EQ(rtc::mvc::start([] { return nullptr; }), ZOS_FAILED);
    EXPECT_EQ(open(), MVC_STREAM_NONE);
    EXPECT_EQ(Mvc_GetStatistics(1), std::nullopt);
    EXPECT_EQ(Mvc_GetTaskId(), ZOS_TASK_NONE);
}

TEST_F(Streams, ACommandFileDrivesTheStreamAtItsNextSampleAndMayCloseIt) {
    open(true);
    const MVC_STREAM_ID id = open();
    support::writeFile(runtime.folder / "mvc.cmd", "Mvc_SetCdc opus 60 16000 100\n"
                                                   "Mvc_GetCdc opus\n"
                                                   "Mvc_SetCdc opus 80 16000 100\n"
                                                   "Mvc_SetCdc G729 20 8000 18\n"
                                                   "Mvc_DspSetAecMode 2\n"
                                                   "Mvc_Open 127.0.0.1 0\n"
                                                   "Mvc_Open 127.0.0.1 5000\n"
                                                   "Mvc_Close\n"
                                                   "Mvc_GetStatistics\n");
    pass(2s);
    ASSERT_TRUE(Mvc_GetStatistics(id)) << "only above trace level 11";
    Mme_CfgSetLogLevelX(12);
    pass(2s);

    const std::string answers = support::readFile(runtime.folder / "mvc.end");
    EXPECT_EQ(answers.substr(answers.find('\n')),
              "\n0\n60 16000 100\n1\n__ffi_failed\n0\n__ffi_failed\n3\n0\n__ffi_failed\n");
    EXPECT_THAT(takeCalls(), Contains("SetEcStatus(1,7)"));
}

} // namespace
