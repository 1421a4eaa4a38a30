#include "rtc/src/client/base/RoomLog.h"

#include "rtc/src/util/Files.h"
#include "tests/support/TempDir.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

using namespace vyx;
using namespace std::chrono_literals;

TEST(RoomLog, WritesOneStampedLineForEachEntryThatPassesTheMask) {
    const support::TempDir folder;
    const std::string path = nextLogFile(folder.path());
    openLog(path);
    setLogMask(LogWarning, false);
    log(LogInfo, "masked");
    log(LogWarning, "first\nsecond");
    log(LogWarning, "%s", std::string(3000, 'x').c_str());
    closeLog();
    log(LogWarning, "closed");
    EXPECT_THAT(Zos_FileLoad(path).value(), testing::MatchesRegex("[0-9:]{8}\\.[0-9]{3} first\n.{13}x{2032}\n"));
}

TEST(RoomLog, RollsThroughTenFiles) {
    const support::TempDir folder;
    auto time = std::filesystem::file_time_type::clock::now();
    for (int run = 0; run < 23; ++run) {
        const std::string path = nextLogFile(folder.path());
        ASSERT_THAT(path, testing::EndsWith("/vyx_" + std::to_string(run % 10) + ".log"));
        Zos_FileAppend(path, "x");
        std::filesystem::last_write_time(path, time += 1min);
    }
}

TEST(RoomLog, GoesOnInTheNextFileAfterTenMegabytes) {
    const support::TempDir folder;
    openLog(nextLogFile(folder.path()));
    setLogMask(LogInfo, false);
    const std::string longText(2000, 'x');
    for (int line = 0; line < 6000; ++line)
        log(LogInfo, "%s", longText.c_str());
    closeLog();
    EXPECT_NEAR(std::filesystem::file_size(folder.path() / "vyx_0.log"), 10 << 20, 3000);
    EXPECT_NEAR(std::filesystem::file_size(folder.path() / "vyx_1.log"), 6000 * 2014 - (10 << 20), 3000);
}

TEST(RoomLog, HidesPasswordsAndKeys) {
    EXPECT_EQ(withoutSecrets(R"({"room":{"psswrd":"a\",}b","title":"srtp"},"srtp" : {"aud":"k","vid":"}"},"ver":1})"),
              R"({"room":{"psswrd":***,"title":"srtp"},"srtp" :***,"ver":1})");
    EXPECT_EQ(withoutSecrets(R"(VyxRoomPassword:"cut sho)"), "VyxRoomPassword:***");
}

} // namespace
