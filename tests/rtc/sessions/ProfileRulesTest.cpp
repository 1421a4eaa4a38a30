#include "rtc/sessions/msf/MsfObscure.h"
#include "rtc/sessions/profiles/CodecOrder.h"
#include "rtc/src/toolbox/Setting.h"

#include <gmock/gmock.h>

using rtc::CodecOrder;
using testing::ElementsAre;

namespace {

TEST(Obscuring, IsDesOfTheLengthTheBytesAndTheFill) {
    // Made with `openssl enc -des-ecb -nopad`.
    EXPECT_EQ(Msf_EncryptStr("1234567"), "6d123029a6e41c3c");
    EXPECT_EQ(Msf_EncryptStr("12345678"), "37f4aacfb39617cb7858242b4be197e8");
    rtc::setSetting("rtc.obscure_key", "otherkey");
    EXPECT_EQ(Msf_DecryptStr("58542a424a525a87"), "1234567");
    rtc::setSetting("rtc.obscure_key", std::nullopt);

    EXPECT_EQ(Msf_EncryptStr(std::string(128, 'x')), std::nullopt);
    for (const char* text : {"", "00112233", "zz11223344556677"})
        EXPECT_EQ(Msf_DecryptStr(text), std::nullopt) << text;
}

TEST(CodecOrder, OnlyTheOldestPhonesGoWithoutOpus) {
    const std::vector<std::string> engine{"PCMU", "iLBC", "G722", "AMR", "opus"};
    for (const char* model : {"x86_64", "iPhone4,1", "iPhone10,3", "iPod5,1", "iPad1,1"})
        EXPECT_THAT(CodecOrder::forVoice(engine, model).names(), ElementsAre("opus", "AMR", "iLBC", "PCMU", "G722"));
    for (const char* model : {"iPhone3,1", "iPod4,1"})
        EXPECT_THAT(CodecOrder::forVoice(engine, model).names(), ElementsAre("AMR", "iLBC", "PCMU", "G722"));
    EXPECT_THAT(CodecOrder::forVideo({"VP8", "H264"}).names(), ElementsAre("H264", "VP8"));
}

TEST(CodecOrder, HoldsSixteen) {
    CodecOrder order;
    for (size_t index = 0; index < CodecOrder::Capacity; ++index)
        ASSERT_TRUE(order.enable(std::to_string(index), true));
    EXPECT_TRUE(order.enable("3", true));
    EXPECT_FALSE(order.enable("more", true));
    EXPECT_FALSE(order.move("more", 0));
    EXPECT_TRUE(order.move("0", 99));
    EXPECT_EQ(order.names().back(), "0");
}

} // namespace
