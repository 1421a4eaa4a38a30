#include "rtc/src/zos/Log.h"

#include "rtc/src/clock/Clock.h"
#include "rtc/src/util/Files.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using support::readFile;
using testing::ElementsAre;
using testing::EndsWith;

namespace {

struct Log : testing::Test {
    Log() {
        Zos_CfgSetLogDir(folder.path());
        Zos_CfgSetLogFile("mtc.log");
    }

    ~Log() override {
        Zos_CfgSetLogFunc(nullptr);
        Zos_CfgSetLogFile("");
    }

    const support::TempDir folder;
    const std::string file = folder / "mtc.log";
};

TEST_F(Log, LinesCarryTimeTagAndLevelAndObeyTheMask) {
    setenv("TZ", "UTC-8", 1);
    tzset();
    rtc::DrivenClock clock;
    clock.setWallTime(86400s + 7ms);
    std::vector<std::string> lines;
    Zos_CfgSetLogFunc([&](const std::string& line) { lines.push_back(line); });
    const std::string lengthy(5000, 'x');

    Zos_CfgSetLogLevel(ZOS_LOG_ERROR | ZOS_LOG_FUNC | 32);
    Zos_LogInfo("masked");
    Zos_LogError("code %d", 7);
    Zos_LogPrint("ARC", ZOS_LOG_FUNC, "%s\n", lengthy.c_str());
    Zos_LogPrint("ARC", 32, "odd");
    EXPECT_THAT(lines, ElementsAre("1970-01-02 08:00:00.007 ZOS: ERROR: code 7\n",
                                   EndsWith(" ARC: FUNC: " + lengthy + "\n"), EndsWith(" ARC: UNKNOWN: odd\n")));
    Zos_CfgSetLogLevel(15);
}

TEST_F(Log, BufferedLinesReachTheFolderTheyWereWrittenFor) {
    Zos_CfgSetLogBufSize(4096);
    Zos_LogError("first");
    EXPECT_FALSE(Zos_FileIsExist(file));
    Zos_LogFlush();
    EXPECT_THAT(readFile(file), EndsWith("first\n"));

    Zos_LogError("second");
    EXPECT_EQ(Zos_CfgSetLogDir(std::string(511, 'd')), ZOS_FAILED);
    EXPECT_EQ(Zos_CfgGetLogDir(), folder.path());
    EXPECT_EQ(Zos_CfgSetLogDir(std::string(510, 'd')), ZOS_OK);
    EXPECT_THAT(readFile(file), EndsWith("second\n"));
}

TEST_F(Log, RollingKeepsTheNewestLinesInTwoFiles) {
    Zos_CfgSetLogBufSize(0);
    Zos_CfgSetLogFileSize(100);
    for (int line = 1; line <= 8; ++line)
        Zos_LogError("line %d", line);
    EXPECT_THAT(Zos_DirRead(folder.path()), ElementsAre("mtc.log", "mtc.log.1"));
    EXPECT_THAT(readFile(file + ".1"), testing::MatchesRegex("[^\n]*line 4\n.*line 5\n.*line 6\n"));
    EXPECT_THAT(readFile(file), testing::MatchesRegex("[^\n]*line 7\n.*line 8\n"));
}

} // namespace
