#include "rtc/mme/Mme.h"
#include "rtc/mme/common/FlatCommands.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

using support::readFile;
using support::writeFile;

std::string calls;

int play(uint32_t stream, const std::string& file, int offset, bool loop) {
    calls += std::to_string(stream) + " " + file + " " + std::to_string(offset) + (loop ? " loop;" : " once;");
    return file == "missing";
}

class CommandFile : public testing::Test {
protected:
    CommandFile() { Mme_CmdRegister({{"Play", rtc::streamCommand(play)}}); }

    support::ZosRuntime runtime;
    const std::string commands = runtime.folder / "mvc.cmd";
    const std::string answers = runtime.folder / "mvc.end";
};

TEST_F(CommandFile, EveryLineGetsItsAnswerAndTheFileIsDeleted) {
    setenv("TZ", "UTC", 1);
    tzset();
    rtc::DrivenClock clock;
    clock.setWallTime(std::chrono::milliseconds(1'700'000'000'123));
    writeFile(commands, "# a comment\r\n"
                        "Play a.wav -5 1\r\n"
                        "Play\tmissing 0 0 and more\n"
                        "Play a.wav five 1\n"
                        "Play a.wav\n"
                        "Stop 1\n"
                        "\n"
                        "Mme_CfgSetLogLevelX 13");

    Mme_CmdFileRun(3, "mvc");

    EXPECT_EQ(readFile(answers),
              "#1700000000123 22:13:20 2023/11/14 " + std::string(50, '=') +
                  "\n# a comment\r\n0\n1\n__ffi_failed\n__ffi_failed\n__ffi_unknown\n__ffi_unknown\n0\n");
    EXPECT_EQ(calls, "3 a.wav -5 loop;3 missing 0 once;");
    EXPECT_EQ(Mme_CfgGetLogLevelX(), 13u);
    EXPECT_FALSE(std::filesystem::exists(commands));
}

TEST_F(CommandFile, AShortFileWaitsAndOneThatCannotBeAnsweredIsDropped) {
    writeFile(commands, "Play a 1 ");
    Mme_CmdFileRun(1, "mvc");
    EXPECT_TRUE(std::filesystem::exists(commands));

    writeFile(commands, "Play a 1 1");
    std::filesystem::create_directory(answers);
    Mme_CmdFileRun(1, "mvc");
    EXPECT_FALSE(std::filesystem::exists(commands));
    EXPECT_TRUE(runtime.logged("CMD Failed: open " + answers));
    EXPECT_EQ(calls, "");
}

TEST(CommandLines, AnOverlongLineIsReadAsSeveral) {
    EXPECT_EQ(rtc::runCommands({}, 1, std::string(1023, '#') + "x\n"), std::string(1023, '#') + "__ffi_unknown\n");
}

} // namespace
