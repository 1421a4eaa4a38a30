// Opening and closing streams, and what their setters accept and keep.

#include "rtc/mme/Mme.h"
#include "rtc/mvd/Module.h"
#include "tests/rtc/mvd/VideoRig.h"

namespace rtc::mvd {
namespace {

class Settings : public Video {
protected:
    Settings() { EXPECT_OK(Mvd_OpenE(sendNowhere, false, id)); }

    MvdCdcCfg codec(std::string_view name) const {
        MvdCdcCfg record;
        EXPECT_OK(Mvd_GetCdc(id, name, record));
        return record;
    }

    MVD_STREAM_ID id = MVD_STREAM_NONE;
};

TEST_F(Settings, NothingWorksWhileTheModuleIsStopped) {
    EXPECT_OK(Mvd_Start());
    EXPECT_TRUE(Mvd_GetStatistics(id)) << "a second start changes nothing";
    Mvd_Stop();
    EXPECT_EQ(Mvd_GetTaskId(), ZOS_TASK_NONE);
    EXPECT_EQ(Mvd_OpenE(sendNowhere, false, id), ZOS_FAILED);
    EXPECT_OK(Mvd_Start());
    EXPECT_FALSE(Mvd_GetStatistics(id)) << "the stop has closed it";
}

TEST_F(Settings, TheLowestOf160IdsIsHandedOut) {
    for (MVD_STREAM_ID expected = 2; expected <= 160; ++expected) {
        ASSERT_OK(Mvd_OpenE(sendNowhere, true, id));
        ASSERT_EQ(id, expected);
    }
    EXPECT_EQ(Mvd_OpenE(sendNowhere, true, id), ZOS_FAILED);
    EXPECT_TRUE(runtime.logged("Open get stream."));
    EXPECT_OK(Mvd_Close(3));
    EXPECT_OK(Mvd_OpenE(sendNowhere, true, id));
    EXPECT_EQ(id, 3u);
}

TEST_F(Settings, BadArgumentsAreRefusedWithTheirReason) {
    MVD_STREAM_ID other = MVD_STREAM_NONE;
    const std::pair<int, const char*> refusals[] = {
        {Mvd_OpenEL({}, false, other), "Mvd_OpenEL null callback."},
        {Mvd_Open("127.0.0.1", 0, other), "Mvd_Open invalid port."},
        {Mvd_Open("256.1.1.1", 4000, other), "Open invalid IP string<256.1.1.1>"},
        {Mvd_SetRmtAddr(id, "1.2.3", 4000), "SetRmtAddr invalid IP string<1.2.3>"},
        {Mvd_SetRmtAddr(id, "0001.2.3.4", 4000), "SetRmtAddr invalid IP string<0001.2.3.4>"},
        {Mvd_ProcStart(9), "ProcStart invalid id."},
        {Mvd_CaptureDetach(9), "CaptureDetach invalid stream [9]."},
        {Mvd_RelayAttach(id, 9, 1), "RelayAttach invalid from stream [9]."},
        {Mvd_RtpSetExt(id, 2, 15), "Mvd_RtpSetExt invalid id 15"},
        {Mvd_RtpSetExt(id, 5, 1), "RtpSetExt invalid type 5"},
        {Mvd_ArsSetCpuCtrlTgt(id, 101), "Mvd_ArsSetCpuCtrlTgt invalid parameter."},
        {Mvd_TptSetNackParam(id, 200, 100), "TptSetNackParam invalid param: low 200, high 100"},
        {Mvd_SetCdc(id, {.pcName = "H264"}), "SetCdc invalid framerate."},
        {Mvd_SetCdc(id, {.pcName = "MPEG4", .iFrameRate = 15}), "SetCdc codec MPEG4 is not found"},
        {Mvd_SetCdc(id, {.pcName = "H264-SVC", .iFrameRate = 15, .spatialLayers = 5}), "SetCdc SVC invalid config."},
        {Mvd_SetSendPayload(id, 99), "SetSendPayload can not find codec in local table."},
        {Mvd_RedSetPayload(id, 0, 100), "RedSetPayload payload type should not be 0."},
        {Mvd_RUdpSetRate(id, 100), "RUdpSetRate rudp disable,setrate failed."},
        {Mvd_EncryptEnable(id, 3, true), "EncryptEnable stream [1] enable layer 3 encryption."},
        {Mvd_FilePlayAsCamera("/none.mp4", 0, false), "FilePlayAsCamera file</none.mp4> is not existed."},
        {Mvd_FileRecSendStart(id, runtime.folder / "a.avi", 16, 320, 180, 0),
         "FileRecSendStart get video record codec"},
        {Mvd_FileRecSendStart(id, "/none/a.mp4", 15, 320, 180, 0), "FileRecSendStart start recording."},
    };
    for (const auto& [result, line] : refusals) {
        EXPECT_EQ(result, ZOS_FAILED) << line;
        EXPECT_TRUE(runtime.logged(line)) << line;
    }
    EXPECT_EQ(Mvd_SetUniqueName(id, std::string(512, 'a')), -1);
    EXPECT_EQ(Mvd_CaptureAttach(id, std::string(512, 'a')), -1);
}

TEST_F(Settings, CodecsThatWantTheSamePayloadTypeSwap) {
    std::vector<MvdCdcCfg> supported;
    ASSERT_OK(Mvd_GetSuptCdc(supported));
    EXPECT_EQ(supported, (std::vector{codec("H264"), codec("H264-SVC"), codec("VP8"), codec("H263")}));

    MvdCdcCfg h264 = codec("H264");
    h264.iPayload = 125;
    ASSERT_OK(Mvd_SetCdc(id, h264));
    EXPECT_EQ(codec("H264-SVC").iPayload, 121u);
    h264.iPayload = 124;
    ASSERT_OK(Mvd_SetCdc(id, h264));
    ASSERT_OK(Mvd_ProcStart(id));
    EXPECT_EQ(row(id, 41), "off|125|123");
}

TEST_F(Settings, ACodecWithoutABitRateStartsCautiouslyFromTheLastStreamsRate) {
    for (const auto& [reference, start] : {std::pair{40, 80'000u}, {200, 200'000u}, {1000, 250'000u}, {-1, 150'000u}}) {
        Mme_CfgSetUint("video.ars.br.ref", reference);
        ASSERT_OK(Mvd_SetCdc(id, {121, "H264", 0, 15, 320, 180}));
        EXPECT_EQ(codec("H264").iBitRate, start);
    }
}

TEST_F(Settings, TheAdaptiveRangeIsWidenedToTheStartRateAndSomeThingsWaitForAStop) {
    ASSERT_OK(Mvd_ArsSetParm(id, 100'000, 800'000, 1, 24));
    ASSERT_OK(Mvd_SetCdc(id, {121, "H264", 50'000, 15, 320, 180}));
    ASSERT_OK(Mvd_SetSendPayload(id, 121));
    EXPECT_TRUE(runtime.logged("StartBr = 50, MaxBr = 800, MinBr = 50, MaxFr = 24."));
    EXPECT_EQ(support::valueInRow(Mvd_GetConfigStats(id), 1), "H264");

    ASSERT_OK(Mvd_ProcStart(id));
    EXPECT_EQ(Mvd_SetSendPayload(id, 121), ZOS_FAILED);
    EXPECT_EQ(Mvd_ArsEnableBem(id, true), ZOS_FAILED);
    EXPECT_EQ(Mvd_ConcealError(id, true), ZOS_FAILED);
    ASSERT_OK(Mvd_ArsSetParm(id, 5000, 400'000, 1, 0));
    MvdArsParm range;
    ASSERT_OK(Mvd_ArsGetParm(id, range));
    EXPECT_EQ(range, (MvdArsParm{10'000, 400'000, 1, 0}));
    EXPECT_EQ(row(id, 52), "400");
}

TEST_F(Settings, AnElementIdBelongsToOneExtension) {
    ASSERT_OK(Mvd_RtpSetExt(id, 1, 5));
    ASSERT_OK(Mvd_RtpSetExt(id, 2, 13));
    EXPECT_EQ(row(id, 64), "EAL|CVO");
    ASSERT_OK(Mvd_RtpSetExt(id, 4, 13));
    ASSERT_OK(Mvd_RtpSetExt(id, 1, 0));
    EXPECT_EQ(row(id, 64), "PID");
}

TEST_F(Settings, ReliableUdpKeepsTheOtherProtectionOff) {
    ASSERT_OK(Mvd_RUdpSetEnable(id, true));
    for (const auto setter : {Mvd_TptEnableNack, Mvd_RedSetEnable, Mvd_TptEnableTmmbr, Mvd_ArsSetEnable})
        ASSERT_OK(setter(id, true));
    chooseH264(id);
    ASSERT_OK(Mvd_ProcStart(id));
    for (const size_t number : {41, 45, 47, 50})
        EXPECT_THAT(row(id, number), testing::StartsWith("off")) << number;
}

TEST_F(Settings, ThereAreEightSourcesAndSixteenRelays) {
    std::vector<MVD_STREAM_ID> others(17);
    for (size_t index = 0; index < others.size(); ++index) {
        ASSERT_OK(Mvd_OpenE(sendNowhere, true, others[index]));
        EXPECT_EQ(Mvd_CaptureAttach(others[index], "source " + std::to_string(index)), Zos_Result(index < 8));
        EXPECT_EQ(Mvd_RelayAttach(id, others[index], MVD_RELAY_TILE), Zos_Result(index < 16));
    }
    EXPECT_OK(Mvd_Close(others[0]));
    EXPECT_OK(Mvd_CaptureAttach(others[16], "source 16"));
    EXPECT_OK(Mvd_RelayAttach(id, others[16], MVD_RELAY_TILE));
}

TEST_F(Settings, TheCamerasAreListed) {
    uint32_t count = 0;
    MvdCaptureDevice first;
    MvdCaptureDevice second;
    ASSERT_OK(Mvd_DevGetCaptureCount(count));
    ASSERT_OK(Mvd_DevGetCapture(first));
    ASSERT_OK(Mvd_DevEnumCapture(1, second));
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(first.name, "front");
    EXPECT_EQ(second.id, "camera:back");
    EXPECT_EQ(Mvd_DevEnumCapture(2, second), ZOS_FAILED);
}

} // namespace
} // namespace rtc::mvd
