#include "rtc/mme/EngineTrace.h"
#include "rtc/mme/Mme.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

namespace {

using support::readFile;
using support::writeFile;

TEST(MmeLogs, OneMaskGatesAllThreeLogs) {
    const support::ZosRuntime runtime;
    Mme_CfgSetLogLevel(ZOS_LOG_ERROR);
    for (const rtc::ModuleLog* log : {&rtc::mmeLog, &rtc::mvcLog, &rtc::mvdLog}) {
        log->error("heard");
        log->warn("unheard");
    }
    EXPECT_TRUE(runtime.logged("MVD: ERROR: heard"));
    EXPECT_FALSE(runtime.logged("unheard"));
}

TEST(MmeLogs, TheTraceListenerHearsOfChangesAndTextsAreCut) {
    std::vector<std::string> heard;
    Mme_CfgSetTraceListener([&](std::optional<std::string_view> name, uint32_t level) {
        heard.push_back(std::string(name.value_or("-")) + " " + std::to_string(level));
    });
    Mme_CfgSetLogFile("call");
    Mme_CfgSetLogFile("call");
    Mme_CfgSetLogLevelX(12);
    EXPECT_THAT(heard, testing::ElementsAre("call 0", "- 12"));

    EXPECT_EQ(Mme_CfgGetLogDir(), ".");
    Mme_CfgSetLogDir(std::string(600, 'd'));
    EXPECT_EQ(Mme_CfgGetLogDir(), std::string(511, 'd'));
}

TEST(MmeLogs, ATraceBeginsInTheMissingOrTheOlderFile) {
    const support::TempDir folder;
    Mme_CfgSetLogDir(folder / "logs");
    const std::string first = folder / "logs/mme0.log";
    const std::string second = folder / "logs/mme1.log";
    EXPECT_EQ(rtc::nextTraceFile("mme"), first);
    writeFile(first, "old");
    EXPECT_EQ(rtc::nextTraceFile("mme"), second);
    writeFile(second, "older");
    std::filesystem::last_write_time(second, std::filesystem::last_write_time(first) - std::chrono::hours(1));

    EXPECT_EQ(Mme_TraceWrite("too early"), ZOS_FAILED);
    ASSERT_EQ(Mme_LogFileOpen(), ZOS_OK);
    EXPECT_EQ(readFile(first), "old");
    EXPECT_EQ(readFile(second), "");
}

TEST(MmeLogs, AFullTraceFileIsKeptAndTheOtherBegun) {
    const support::TempDir folder;
    Mme_CfgSetLogDir(folder.path().string());
    ASSERT_EQ(Mme_LogFileOpen(), ZOS_OK);
    for (const auto& [line, count] : {std::pair("a", 100'000), {"b", 100'000}, {"c", 10}}) {
        for (int written = 0; written < count; ++written)
            Mme_TraceWrite(line);
    }
    EXPECT_EQ(readFile(folder / "mme0.log"), "c\nc\nc\nc\nc\nc\nc\nc\nc\nc\n");
    EXPECT_EQ(readFile(folder / "mme1.log").size(), 200'000u);
}

TEST(MmeLogs, EachTraceLevelAddsToTheFilter) {
    for (const auto& [level, filter] :
         {std::pair(1u, 0x4u), {4, 0xf}, {5, 0x1f}, {8, 0x113f}, {11, 0x1f3f}, {12, 0x2000}})
        EXPECT_EQ(rtc::traceFilterFor(level), filter) << level;
}

} // namespace
