#include "rtc/mdm/Mdm.h"
#include "rtc/mvc/engine/AcousticTest.h"
#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using Processing = RecordedVoice;

TEST_F(Processing, TheStartAndEveryOpenApplyTheProvisionedValues) {
    EXPECT_THAT(takeCalls(), ElementsAre("Init()", "RegisterObserver()", "SetEcStatus(0,0)", "EnableBuiltInAEC(1)",
                                         "SetEcStatus(0,0)", "EnableBuiltInAEC(1)", "SetAGC(0)", "SetAgcStatus(1,4)",
                                         "SetAGC(0)", "SetAgcStatus(1,4)", "SetNsStatus(1,3)", "SetNsStatus(0,0)"));

    support::writeFile(runtime.folder / "mme.ini", "[Varnok]\nversion=46\n[General]\naudio.rx_agc.target=loud\n"
                                                   "audio.rx_anr.enable=On\naudio.rx_anr.mode=High\n");
    Mme_Start();
    open();
    const Calls calls = takeCalls();
    EXPECT_THAT(Calls(calls.end() - 5, calls.end()),
                ElementsAre("RegisterRTCPObserver(0)", "SetVADStatus(0,0)", "SetRxAgcStatus(0,0,0)",
                            "SetRxNsStatus(0,1,5)", "SetNACKFECStatus(0,1)"));
    EXPECT_TRUE(runtime.logged("Mvc_DspSetRxAgcTgt invalid parameter."));
}

TEST_F(Processing, AnInvalidModeIsRefusedWhileTheFeatureIsOnAndCorrectedWhenItComesOn) {
    takeCalls();
    EXPECT_EQ(Mvc_DspSetAecMode(6), ZOS_FAILED);
    EXPECT_EQ(Mvc_DspSetAgcMode(4), ZOS_FAILED);
    EXPECT_THAT(takeCalls(), IsEmpty()) << "the system's canceller stays on";

    Mvc_DspSetAecEnable(false);
    takeCalls();
    EXPECT_EQ(Mvc_DspSetAecMode(9), ZOS_OK);
    EXPECT_EQ(Mvc_DspSetAnrMode(9), ZOS_OK);
    Mvc_DspSetAecEnable(true);
    Mvc_DspSetAnrEnable(true);
    EXPECT_THAT(takeCalls(), ElementsAre("EnableBuiltInAEC(0)", "SetEcStatus(1,7)", "SetNsStatus(1,3)"));
    EXPECT_EQ(voice().microphone.DspGetAecMode(), MVC_AEC_AES);
}

TEST_F(Processing, WhatTheEngineRefusesIsNotStored) {
    const MVC_STREAM_ID id = open();
    engine->refused = {"SetEcStatus", "SetRxAgcStatus"};
    EXPECT_EQ(Mvc_DspSetAecMode(MVC_AEC_NORMAL), ZOS_FAILED);
    EXPECT_EQ(Mvc_DspSetRxAgcEnable(id, true), ZOS_FAILED);
    EXPECT_TRUE(runtime.logged("DspSetRxAgcEnable set rx agc. Error -1."));
    EXPECT_EQ(voice().microphone.DspGetAecMode(), MVC_AEC_OS);
    EXPECT_FALSE(stream(id).processing.settings().rxAgcEnable);
}

TEST_F(Processing, AConferenceGoesWithoutGainControl) {
    const MVC_STREAM_ID id = open();
    takeCalls();
    stream(id).processing.SetConf(true);
    EXPECT_THAT(takeCalls(),
                ElementsAre("SetConfStatus(0,1)", "SetRxAgcStatus(0,0,0)", "SetAGC(0)", "SetAgcStatus(0,0)"));
}

TEST_F(Processing, TheDevicesParametersChooseTheEchoCanceller) {
    const MdmVideoCaps slowVideo{320, 240, 7, 100};
    const struct {
        const char* parameters;
        const MdmVideoCaps* video;
        Calls calls;
    } cases[] = {
        {"", nullptr, {"EnableBuiltInAEC(0)", "SetEcStatus(1,6)", "SetDelayOffsetMs(0)", "SetEcInitSuppMode(1)"}},
        {"mmp.echo.delay.ms=96",
         &slowVideo,
         {"EnableBuiltInAEC(0)", "SetEcStatus(1,6)", "SetDelayOffsetMs(96)", "SetEcInitSuppMode(2)"}},
        {"mmp.video.th1.max=221184\nmmp.echo.delay.ms=551",
         &slowVideo,
         {"EnableBuiltInAEC(0)", "SetEcStatus(1,7)", "SetDelayOffsetMs(0)"}},
        {"mmp.aec.mode=whatever\nmmp.echo.delay.ms=95",
         nullptr,
         {"SetEcStatus(0,0)", "EnableBuiltInAEC(1)", "SetDelayOffsetMs(0)"}},
        {"mmp.aec.mode=NONE", nullptr, {"EnableBuiltInAEC(0)", "SetEcStatus(0,0)"}},
    };
    const MVC_STREAM_ID id = open();
    Mvc_ArsEnable(id, true);
    Mvc_SetSendPayload(id, 116);
    for (const auto& [parameters, video, calls] : cases) {
        support::writeFile(runtime.folder / "mdm.ini", std::string("[Varnok]\nversion=43\n[Mmp TOP10]\n") + parameters);
        Mdm_Start();
        takeCalls();
        Mdm_ApplyAudioParms(video, id);
        EXPECT_EQ(takeCalls(), calls) << parameters;
        Mdm_Stop();
    }
    Mvc_SetSendPayload(id, 116);
    EXPECT_THAT(takeCalls(), Contains("SetAudioArsParams(0,20000,76000)"));
}

TEST(SpeechLevel, IsLinearAtFirstAndThenLogarithmic) {
    for (const auto& [peak, level] : {std::pair(8u, 8u), {9, 9}, {31, 20}, {32, 25}, {63, 28}, {64, 33}, {32767, 100}})
        EXPECT_EQ(rtc::mvc::speechLevelOf(peak), level) << peak;
}

TEST_F(Processing, TheAcousticTestFindsTheLoudestVolumeThatDoesNotClip) {
    const auto run = [&](unsigned firstClipping) {
        for (unsigned volume = 1; volume <= 255; ++volume)
            support::writeFile(runtime.folder / ("mme_record" + std::to_string(volume) + ".pcm"),
                               std::string(640, volume >= firstClipping ? '\x7f' : '\x10'));
        rtc::mvc::AcousticResult result;
        const int outcome = RunDAT(voice(), "test.pcm", result, [](auto) {});
        EXPECT_EQ(voice().streams.find(1), nullptr);
        return std::tuple(outcome, result.speakerVolume, result.echoDelayMs);
    };
    EXPECT_EQ(run(256), std::tuple(ZOS_OK, 94u, 120));
    engine->refused = {"GetEcDelayMetrics"};
    EXPECT_EQ(run(90), std::tuple(ZOS_OK, 31u, -1));
    engine->maxVolume = 0;
    EXPECT_EQ(std::get<0>(run(256)), ZOS_FAILED);
}

} // namespace
