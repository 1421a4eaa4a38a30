#include "rtc/mme/Mme.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/NoThreads.h"

#include <gmock/gmock.h>

namespace {

using support::readFile;
using support::writeFile;
using testing::HasSubstr;

class Provision : public testing::Test {
protected:
    Provision() {
        Mme_CfgSetProfDir(runtime.folder / "profile");
        Mme_OsSetDevice({{"iPhone", "iPhone5,2", "9.3.2"}});
    }

    void startWith(const std::string& text) {
        std::filesystem::create_directories(Mme_CfgGetProfDir());
        writeFile(path, text);
        ASSERT_EQ(Mme_Start(), ZOS_OK);
    }

    support::ZosRuntime runtime;
    const std::string path = runtime.folder / "profile/mme.ini";
    const std::string current = "[Varnok]\nversion=46\n";
};

TEST_F(Provision, TheFirstStartWritesTheDefaultsAndTakesTheModelsValues) {
    ASSERT_EQ(Mme_Start(), ZOS_OK);
    EXPECT_EQ(readFile(path), readFile(FILES "/mme.ini"));
    EXPECT_EQ(Mme_CfgGetUint("nego.recv.width"), 352);
}

TEST_F(Provision, TheStartNeedsNoThread) {
    const support::NoThreads exhausted;
    EXPECT_EQ(Mme_Start(), ZOS_OK);
}

TEST_F(Provision, TheStopWritesTheValuesByNameAndTheNextStartReadsThem) {
    EXPECT_EQ(Mme_CfgSetUint("video.ars.br.ref", 1), -1);
    Mme_Start();
    EXPECT_EQ(Mme_CfgSetUint("video.ars.br.ref", 300), 0);
    Mme_Stop();

    const std::string saved = readFile(path);
    EXPECT_THAT(saved, HasSubstr("video.ars.br.min=0\r\nvideo.ars.br.ref=300\r\nvideo.ars.br.start=0\r\n"));
    EXPECT_LT(saved.find("audio.aec.delay="), saved.find("audio.codec="));
    EXPECT_EQ(Mme_CfgGetUint("video.ars.br.ref"), 300) << "the values outlast the file";

    startWith(current + "[General]\nvideo.ars.br.ref=+420\nvideo.nack=\n");
    EXPECT_EQ(Mme_CfgGetUint("video.ars.br.ref"), 420);
    EXPECT_TRUE(Mme_CfgGetBool("video.nack"));
}

TEST_F(Provision, AStopWithoutAStartLeavesTheFileAlone) {
    std::filesystem::create_directories(Mme_CfgGetProfDir());
    writeFile(path, "mine");
    Mme_Stop();
    EXPECT_EQ(readFile(path), "mine");
}

class ForeignFile : public Provision, public testing::WithParamInterface<std::string> {};

TEST_P(ForeignFile, IsReplacedWithTheDefaults) {
    startWith(GetParam());
    EXPECT_EQ(readFile(path), readFile(FILES "/mme.ini"));
    EXPECT_TRUE(Mme_CfgGetBool("audio.aec.enable"));
}

INSTANTIATE_TEST_SUITE_P(Provision, ForeignFile,
                         testing::Values("[Varnok]\nversion=45\n[General]\naudio.aec.enable=Off\n",
                                         std::string("\x89PNG\0[\0=\xff]", 10), std::string(100'000, '[')));

TEST_F(Provision, AFileThatCannotBeWrittenLeavesTheDefaultsAndTheStartGoesOn) {
    std::filesystem::create_directories(path);
    EXPECT_EQ(Mme_Start(), ZOS_OK);
    EXPECT_TRUE(runtime.logged("mme load provision " + path));
    EXPECT_EQ(Mme_CfgValueId("audio.aec.mode"), 1);
}

TEST_F(Provision, ASectionAppliesByPlatformModelAndSystemVersion) {
    const struct {
        const char* section;
        const char* model;
        const char* version;
        bool applies;
    } cases[] = {
        {"iOS", "x86_64", "6.1.0-18-amd64", true},
        {"iOS", "iPad4,1", "9.0", false},
        {"iPad", "myIPAD", "9.0", true},
        {"iPad", "iPhone7,2", "9.0", false},
        {"iPhone7,*", "iPhone7,2", "9.0", true},
        {"iPhone7,1", "iPhone7,2", "9.0", false},
        {"iPhone--0x80080000", "iPhone7,2", "8.0", true},
        {"iPhone--0x80080000", "iPhone7,2", "10.2", true},
        {"iPhone--0x80080000", "iPhone7,2", "7.1.2", false},
        {"iPhone--0x80000", "iPhone7,2", "8.0.0", true},
        {"iPhone--0x80000", "iPhone7,2", "8.0.1", false},
        {"iPhone--0xZ", "iPhone7,2", "8.0", false},
    };
    for (const auto& [section, model, version, applies] : cases) {
        Mme_OsSetDevice({{"", model, version}});
        startWith(current + "[" + section + "]\nvideo.key.repeat=7\nunknown=1\n[General]\nvideo.key.repeat=1\n");
        EXPECT_EQ(Mme_CfgGetUint("video.key.repeat"), applies ? 7 : 1) << section << " on " << model << " " << version;
        Mme_Stop();
    }
}

TEST_F(Provision, ValuesAreReadAsSwitchesNumbersAndNames) {
    const std::string longValue(5000, 'x');
    startWith(current + "[General]\naudio.aec.enable=on\naudio.aec.mode=adaptive-sde\nvideo.key.interval=abc\n" +
              "audio.codec=" + longValue + "\n");
    EXPECT_FALSE(Mme_CfgGetBool("audio.aec.enable"));
    EXPECT_EQ(Mme_CfgValueId("audio.aec.mode"), 4);
    EXPECT_EQ(Mme_CfgValueId("audio.codec"), 0);
    EXPECT_EQ(Mme_CfgGetUint("video.key.interval"), -1);
    EXPECT_TRUE(runtime.logged("video.key.interval has invalid value"));
    EXPECT_EQ(Mme_CfgValueId("audio.spk"), -1);
    EXPECT_EQ(Mme_CfgGetUint("no.such"), -1);
    EXPECT_TRUE(runtime.logged("no.such is invalid key"));
    EXPECT_STREQ(Mme_CfgValueName(MME_AUDIO_CODECS, 12), "CN");
    EXPECT_EQ(Mme_CfgValueName(MME_AUDIO_CODECS, 29), nullptr);
    EXPECT_EQ(Mme_CfgValueName(9, 0), nullptr);

    Mme_Stop();
    EXPECT_THAT(readFile(path), HasSubstr("audio.codec=" + longValue + "\r\n"));
}

} // namespace
