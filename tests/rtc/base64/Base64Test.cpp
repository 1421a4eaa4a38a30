#include "rtc/src/base64/Base64.h"

#include <gtest/gtest.h>

namespace rtc {
namespace {

TEST(Base64, GoesBothWays) {
    const std::pair<std::string, std::string> cases[] = {
        {"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {{"\xFB\xFF\xBF\x00", 4}, "+/+/AA=="}};
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(encodeBase64(bytes), text);
        EXPECT_EQ(decodeBase64(text), bytes);
    }
}

TEST(Base64, KeepsTheUrlSafeAlphabetApart) {
    EXPECT_EQ(encodeBase64("\xFB\xFF", Base64Alphabet::UrlSafe), "-_8=");
    EXPECT_EQ(decodeBase64("-_8=", Base64Alphabet::UrlSafe), "\xFB\xFF");
    EXPECT_EQ(decodeBase64("-_8="), std::nullopt);
}

TEST(Base64, IgnoresTheBitsBelowTheLastByte) {
    EXPECT_EQ(decodeBase64("YR=="), "a");
}

TEST(Base64, RefusesMalformedTexts) {
    for (const char* text : {"YWJ", "YW J", "Y=Q=", "YQ=a", "Y===", "====", "YQ==YWJj", "YWJ\xC3"})
        EXPECT_EQ(decodeBase64(text), std::nullopt) << text;
}

} // namespace
} // namespace rtc
