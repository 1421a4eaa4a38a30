#include "Common/Util.h"

#include "Common/Containers.h"
#include "Common/Random.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>
#include <utime.h>

namespace Common {
namespace {

TEST(Util, Base64IgnoresBlanksOnlyAtTheEnds) {
    Stream out;
    EXPECT_TRUE(decodeBase64(" YWJj\n", out));
    EXPECT_EQ(encodeBase64(out), "YWJj");
    EXPECT_FALSE(decodeBase64("YW Jj", out));
    EXPECT_TRUE(out.empty());
}

TEST(Util, Md5) {
    EXPECT_EQ(md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(md5Hex("a"), "0cc175b9c0f1b6a831c399e269772661");
}

TEST(Util, AFormattedTextIsCut) {
    EXPECT_EQ(formatString("%s%09000d", "x", 1), "x" + std::string(8189, '0'));
}

TEST(Util, FileInfo) {
    const support::TempDir dir;
    long long size = -1;
    long mtime = -1;
    EXPECT_FALSE(getFileInfo(dir / "file", size, mtime));
    EXPECT_EQ(std::pair(size, mtime), std::pair(-1LL, -1L));

    support::writeFile(dir / "file", "abc");
    const utimbuf times{1, 5000};
    utime((dir / "file").c_str(), &times);
    EXPECT_TRUE(getFileInfo(dir / "file", size, mtime));
    EXPECT_EQ(std::pair(size, mtime), std::pair(3LL, 5000L));
}

TEST(Random, IncludesItsMaximumAndRepeatsNoId) {
    std::set<unsigned> numbers;
    StrSet ids;
    for (int i = 0; i < 500; ++i) {
        numbers.insert(getRand(2));
        ids.insert(createRandId());
    }
    EXPECT_THAT(numbers, testing::ElementsAre(0, 1, 2));
    EXPECT_EQ(ids.size(), 500U);
    EXPECT_THAT(ids.begin()->str(), testing::MatchesRegex("[0-9a-f]{16}"));
}

} // namespace
} // namespace Common
