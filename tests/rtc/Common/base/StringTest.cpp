#include "Common/String.h"

#include "Common/Containers.h"
#include "tests/rtc/Common/base/InParallel.h"

#include <climits>
#include <gmock/gmock.h>

namespace Common {
namespace {

const String MadeBeforeMain = String("made") + " early";

TEST(String, WorksInStaticObjects) {
    EXPECT_STREQ(MadeBeforeMain.c_str(), "made early");
}

TEST(String, OrdersByLengthThenByUnsignedBytes) {
    EXPECT_THAT((StrSet{"abc", "ab", "\xFF", "aa", "b", ""}), testing::ElementsAre("", "b", "\xFF", "aa", "ab", "abc"));
    EXPECT_EQ(String("abc", 0), String());
    EXPECT_NE(String("a\0b", 3), "a");
}

TEST(String, PrintsNumbers) {
    EXPECT_EQ(String(-5), "-5");
    EXPECT_EQ(String(4294967296LL), "4294967296");
    const std::pair<double, const char*> cases[] = {{0.25, "0.25"}, {100, "100"}, {0, "0"}, {-2. / 3, "-0.666667"}};
    for (const auto& [value, text] : cases)
        EXPECT_EQ(String(value), text);
    EXPECT_EQ(String(-std::numeric_limits<double>::max()).size(), 310);
}

TEST(String, ReadsOnlyWholeNumbers) {
    const std::pair<String, int> cases[] = {{" 42\n", 42}, {"0x10", 16}, {"010", 8}, {"-1", -1},  {"4294967297", 1},
                                            {"42x", 99},   {"", 99},     {"  ", 99}, {"4 2", 99}, {{"4\0002", 3}, 99}};
    for (const auto& [text, value] : cases)
        EXPECT_EQ(text.toInt(99), value) << text;
    EXPECT_EQ(String("99999999999999999999").toLong(0), LLONG_MAX);
    EXPECT_EQ(String("\t1.5e1 ").toDouble(0), 15);
    EXPECT_EQ(String("1,5").toDouble(-1), -1);
}

TEST(String, Searches) {
    const String text = "banana";
    EXPECT_EQ(text.find('a', -3), 1);
    EXPECT_EQ(text.find('a', 6), -1);
    EXPECT_EQ(text.find("na", 3), 4);
    EXPECT_EQ(text.find("nax", 0, 2), 2);
    EXPECT_EQ(text.find(""), -1);
    EXPECT_EQ(text.rfind('a'), 5);
    EXPECT_EQ(text.rfind('a', 4), 3);
    EXPECT_EQ(text.rfind("na", 3), 2);
    EXPECT_EQ(text.rfind("an", 99), 3);
    EXPECT_EQ(text.rfind(""), -1);
    EXPECT_EQ(text.findFirstOf("xn"), 2);
    EXPECT_TRUE(text.matchAt(2, "nan"));
    EXPECT_FALSE(text.matchAt(4, "nan"));
    EXPECT_FALSE(text.matchAt(-1, "b"));
    EXPECT_TRUE(text.matchAt(10, ""));
}

TEST(String, TrimsAndCuts) {
    String text = "\x01 a b\xA0\r\n";
    text.trim();
    EXPECT_EQ(text, "a b\xA0");
    EXPECT_EQ(text.substr(-2, 3), "a b");
    EXPECT_EQ(String(text, 2, INT_MAX), "b\xA0");
    EXPECT_EQ(text.substr(4), "");
}

TEST(String, CopiesAndLongPartsShareTheBytes) {
    const String text = std::string(300, 'x');
    EXPECT_EQ(static_cast<const void*>(String(text).view().data()), text.view().data());
    EXPECT_EQ(static_cast<const void*>(text.substr(10, 129).view().data()), text.view().data() + 10);
}

TEST(String, ItsCStringOutlivesChanges) {
    String text = "abc";
    const char* first = text.c_str();
    EXPECT_EQ(static_cast<const void*>(text.c_str()), first);
    text += "def";
    text = "other";
    EXPECT_STREQ(first, "abc");
    EXPECT_STREQ(text.c_str(), "other");
}

TEST(String, ACStringDoesNotBorrowANulThatAnotherOwns) {
    const String head = "abc";
    Stream longer(head);
    char* next = longer.getTailBuf(1);
    *next = '\0';
    const char* text = head.c_str();
    *next = 'x';
    EXPECT_STREQ(text, "abc");
}

TEST(String, OneStringServesManyThreads) {
    const String values[] = {"short", std::string(500, 'x')};
    String shared = values[0];
    inParallel(10000, [&](int thread, int round) {
        if (thread == 0)
            shared = values[round % 2];
        String mine = shared;
        const String before = mine;
        mine += String(thread);
        ASSERT_THAT(before, testing::AnyOfArray(values));
        ASSERT_EQ(mine.c_str(), before.str() + std::to_string(thread));
        ASSERT_FALSE(thread % 2 ? shared == mine : mine == shared);
    });
}

} // namespace
} // namespace Common
