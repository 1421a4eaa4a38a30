#include "rtc/media/api/Trace.h"
#include "rtc/src/client/base/RoomLog.h"
#include "tests/support/TempDir.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

namespace fs = std::filesystem;

// Whoever shares a room can make a phone write a line for each packet and for each chat text.
TEST(LogFlood, NeitherTheEnginesTraceNorTheRoomsLogGrowsWithoutEndOrIsReadableForOthers) {
    const support::TempDir folder;
    const fs::path traces = folder.path() / "mme0.log";
    std::ofstream(traces) << "of an earlier run, and readable for everybody";
    fs::permissions(traces, fs::perms(0644));
    ASSERT_TRUE(qivmme::Trace::setFile(traces));
    vyx::openLog(vyx::nextLogFile(folder.path()));
    vyx::setLogMask(vyx::LogInfo, false);

    constexpr int Lines = 100'000;
    for (int line = 0; line < 2 * Lines + 1; ++line) {
        qivmme::Trace::add(qivmme::TraceWarning, qivmme::TraceModule::RtpRtcp, 1, "extension");
        vyx::log(vyx::LogInfo, "chat");
    }
    qivmme::Trace::setFile("");
    vyx::closeLog();

    std::map<std::string, std::ptrdiff_t> linesOf;
    for (const fs::directory_entry& file : fs::directory_iterator(folder.path())) {
        std::ifstream text(file.path());
        linesOf[file.path().filename()] =
            std::count(std::istreambuf_iterator<char>(text), std::istreambuf_iterator<char>(), '\n');
        EXPECT_EQ(file.status().permissions(), fs::perms(0600)) << file.path();
    }
    const std::map<std::string, std::ptrdiff_t> expected{
        {"mme0.log", 1}, {"mme1.log", Lines}, {"vyx_0.log", Lines}, {"vyx_1.log", Lines}, {"vyx_2.log", 1}};
    EXPECT_EQ(linesOf, expected);
}

} // namespace
