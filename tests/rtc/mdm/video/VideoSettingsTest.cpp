#include "rtc/mdm/Mdm.h"
#include "rtc/mme/Mme.h"
#include "rtc/mme/MmeCommands.h"
#include "rtc/mvd/Mvd.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gtest/gtest.h>

namespace {

/// What the provisioning file, the parameter store and a command file do to a stream of the real video component.
class VideoSettings : public testing::Test {
protected:
    VideoSettings() {
        Mme_CfgSetLogDir(runtime.folder.path().string());
        Mme_CfgSetProfDir(runtime.folder.path().string());
        support::writeFile(runtime.folder / "mme.ini",
                           "[Varnok]\nversion=46\n[General]\nvideo.small_nalu=1\nvideo.ars.cpu.ctrl.target=many\n");
        Mme_Start();
        EXPECT_EQ(Mvd_Start(), ZOS_OK);
        EXPECT_EQ(Mvd_OpenE([](auto...) { return ZOS_OK; }, false, id), ZOS_OK);
    }
    ~VideoSettings() override { Mvd_Stop(); }

    MvdCdcCfg h264() const {
        MvdCdcCfg codec;
        EXPECT_EQ(Mvd_GetCdc(id, "H264", codec), ZOS_OK);
        return codec;
    }

    support::ZosRuntime runtime;
    MVD_STREAM_ID id = MVD_STREAM_NONE;
};

TEST_F(VideoSettings, AProvisionedValueReachesANewStreamThoughOneBeforeItWasRefused) {
    EXPECT_TRUE(runtime.logged("Mvd_ArsSetCpuCtrlTgt invalid parameter."));
    ASSERT_EQ(Mvd_SetSendPayload(id, h264().iPayload), ZOS_OK);
    EXPECT_TRUE(h264().smallNalu);
}

TEST_F(VideoSettings, CapabilitiesSetTheCodecAndTheAdaptiveRange) {
    MdmVideoCaps caps{352, 240, 15, 2000};
    Mdm_ApplyVideoParms(&caps, id, "H264");
    MdmVideoCaps none;
    Mdm_ApplyVideoParms(&none, id, "H264");

    EXPECT_EQ(caps.bitRate, 389u);
    EXPECT_EQ(std::tuple(h264().iXRes, h264().iYRes, h264().iFrameRate), std::tuple(352, 240, 15u));
    MvdArsParm range;
    Mvd_ArsGetParm(id, range);
    EXPECT_EQ(range, (MvdArsParm{10'000, 389'000, 1, 15}));
}

TEST_F(VideoSettings, ACommandFileSetsAndReadsTheCodec) {
    support::writeFile(runtime.folder / "mvd.cmd", "Mvd_SetCdc H264 300000 12 320 240 99\n"
                                                   "Mvd_GetCdc H264\n"
                                                   "Mvd_ArsSetParm 20000 400000 2 12\n"
                                                   "Mvd_GetCdc MPEG\n");
    Mme_CmdFileRun(id, "mvd");

    const std::string answers = support::readFile(runtime.folder / "mvd.end");
    EXPECT_EQ(answers.substr(answers.find('\n')), "\n0\n300000 12 320 240 99\n0\n__ffi_failed\n");
    EXPECT_EQ(h264().iYRes, 240);
    MvdArsParm range;
    Mvd_ArsGetParm(id, range);
    EXPECT_EQ(range, (MvdArsParm{20'000, 400'000, 2, 12}));
}

} // namespace
