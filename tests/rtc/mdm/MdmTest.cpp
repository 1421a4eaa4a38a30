#include "rtc/mdm/Mdm.h"
#include "rtc/mme/Mme.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

#include <climits>

void PrintTo(const MdmVideoCaps& caps, std::ostream* out) {
    *out << caps.width << "x" << caps.height << " " << caps.frameRate << " fps " << caps.bitRate << " kbit/s";
}

namespace {

using support::readFile;
using support::writeFile;
using testing::HasSubstr;
using testing::Not;

class Mdm : public testing::Test {
protected:
    Mdm() {
        Mme_CfgSetProfDir(runtime.folder.path().string());
        Mme_OsSetDevice({{"iPhone", "iPhone7,1", "9.3.2"}});
    }

    void restartWith(const std::string& text) {
        Mdm_Stop();
        writeFile(path, text);
        ASSERT_EQ(Mdm_Start(), ZOS_OK);
    }

    support::ZosRuntime runtime;
    const std::string path = runtime.folder / "mdm.ini";
    const std::string current = "[Varnok]\nversion=43\n";
};

TEST_F(Mdm, TheFirstStartWritesBothFilesAndTakesTheModelsValues) {
    EXPECT_FALSE(Mdm_GetOsAec());
    ASSERT_EQ(Mdm_Start(), ZOS_OK);
    EXPECT_EQ(readFile(path), readFile(FILES "/mdm.ini"));
    EXPECT_EQ(readFile(runtime.folder / "mdm.eft"), readFile(FILES "/mdm.eft"));
    EXPECT_TRUE(Mdm_GetOsAec());
    EXPECT_EQ(Mdm_Start(), ZOS_FAILED);
}

TEST_F(Mdm, ADamagedOrForeignFileIsReplacedWithTheDefaults) {
    for (const std::string& text : {std::string("\0\xff[[=", 5), current, current + "[Mmp Local]\nmmp.version=32\n",
                                    std::string("[Varnok]\nversion=42\n[Mmp TOP10]\nmmp.cpu.load=99\n")}) {
        restartWith(text);
        EXPECT_EQ(readFile(path), readFile(FILES "/mdm.ini")) << text;
    }
}

TEST_F(Mdm, RemoteValuesSurviveANewVersionAndAreTakenFromTheDevicesOwnSection) {
    restartWith("[Varnok]\nversion=42\n[Mmp Remote]\nmmp.version=7\n");
    EXPECT_THAT(readFile(path), HasSubstr("[Mmp Remote]\r\nmmp.version=7\r\n"));

    const std::string deviceKey = "aVBob25lQXBwbGVpUGhvbmU3LDE5LjMuMg==";
    restartWith(current + "[" + deviceKey + "]\nmmp.version=9\n");
    EXPECT_THAT(readFile(path), HasSubstr("[Mmp Remote]\r\nmmp.version=9\r\n"));
    EXPECT_THAT(readFile(path), Not(HasSubstr(deviceKey)));
}

TEST_F(Mdm, TheStartFailsWhereNoFileCanBeWritten) {
    Mme_CfgSetProfDir(runtime.folder / "missing");
    EXPECT_EQ(Mdm_Start(), ZOS_FAILED);
    EXPECT_TRUE(runtime.logged("save ini failed"));
}

TEST_F(Mdm, WhatItCanReceiveFollowsScreenThroughputAndBitRateMode) {
    const struct {
        const char* file;
        MdmVideoCaps caps;
        uint32_t level;
    } cases[] = {
        {"[General]\n", {640, 432, 15, 500}, 2},
        {"[General]\nan.br.mode=0", {640, 432, 15, 300}, 2},
        {"[General]\nan.br.mode=2", {640, 432, 30, 1519}, 2},
        {"[Mmp TOP10]\nmmp.screen.area=300000\nmmp.screen.sizex10=40", {352, 240, 15, 389}, 2},
        {"[Mmp TOP10]\nmmp.video.th1.max=221184\nmmp.video.th2.max=497664", {256, 176, 10, 175}, 0},
        {"[Mmp TOP10]\nmmp.cpu.load=86\nmmp.video.th1.max=3500000\nmmp.video.th2.max=3500000", {608, 400, 10, 500}, 1},
        {"[Mmp Manual]\nmmp.cstm.w=320\nmmp.cstm.h=240", {320, 240, 15, 364}, 2},
        {"[Mmp TOP10]\nmmp.screen.ratiox100=0\nmmp.screen.area=x\nmmp.video.th1.max=-1", {640, 432, 15, 500}, 2},
    };
    for (const auto& expected : cases) {
        restartWith(current + expected.file);
        MdmVideoCaps caps;
        uint32_t level = 0;
        CalcRecvCaps(false, caps, level);
        EXPECT_EQ(caps, expected.caps) << expected.file;
        EXPECT_EQ(level, expected.level) << expected.file;
    }
}

TEST_F(Mdm, WhatItSendsIsBoundedByTheRequestAndItsThroughput) {
    const std::pair<MdmVideoCaps, MdmVideoCaps> cases[] = {
        {{640, 480, 20, 400}, {640, 480, 20, 400}},
        {{1280, 720, 30, 2000}, {1280, 720, 11, 500}},
        {{1920, 1080, 30, 2000}, {1600, 896, 7, 500}},
        {{0, 480, 20, 400}, {}},
        {{640, -1, 20, 400}, {}},
    };
    for (const auto& [request, expected] : cases) {
        MdmVideoCaps caps{1, 1, 1, 1};
        CalcSendCaps(request, caps);
        EXPECT_EQ(caps, expected);
    }
    MdmVideoCaps huge;
    CalcSendCaps({INT_MAX, INT_MAX, UINT_MAX, UINT_MAX}, huge);
    EXPECT_GT(huge.width, 0);
    EXPECT_EQ(huge.bitRate, 500u);
}

TEST_F(Mdm, TheCameraIsLargerOnlyInTheHighBitRateMode) {
    const std::pair<const char*, uint16_t> cases[] = {
        {"an.br.mode=1", 640},
        {"an.br.mode=2", 1280},
        {"an.br.mode=2\n[Mmp TOP10]\nmmp.video.th1.max=5000000", 800},
    };
    for (const auto& [file, expected] : cases) {
        restartWith(current + "[General]\n" + file);
        uint16_t width = 0, height = 0;
        GetCaptureSize(width, height);
        EXPECT_EQ(width, expected) << file;
    }
}

} // namespace
