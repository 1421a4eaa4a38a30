#include "app/base/MainQueue.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/StringUtil.h"
#include "app/shell/text/Wording.h"
#include "tests/app/support/Await.h"

namespace mirovo {

namespace {

TEST(DateTexts, AnIntervalReadsInItsLargestWholeUnit) {
    const std::pair<double, const char*> cases[] = {{-60, "刚刚"},       {59.9, "刚刚"},         {60, "1分钟前"},
                                                    {119, "1分钟前"},    {3599, "59分钟前"},     {3600, "1小时前"},
                                                    {86399, "23小时前"}, {86400, "1天前"},       {2591999, "29天前"},
                                                    {2592000, "1月前"},  {540 * 86400, "18月前"}};
    const TestClock clock;
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(DateUtil::descriptionFromDate(MainQueue::now().addMSecs(qint64(-seconds * 1000))), text) << seconds;
}

TEST(DateTexts, DaysAndDurations) {
    const QDateTime sunday({2024, 3, 3}, {8, 5});
    EXPECT_EQ(DateUtil::weekFromDate(sunday), "星期天");
    EXPECT_EQ(DateUtil::weekFromDate(sunday.addDays(-1)), "星期六");
    EXPECT_EQ(DateUtil::weekFromDate({}), "");
    EXPECT_EQ(DateUtil::stringWithDate(sunday, "yyyy年MM月dd日 HH:mm"), "2024年03月03日 08:05");

    for (const auto& [minutes, text] : {std::pair(0, "0分钟"), {59, "59分钟"}, {60, "1小时"}, {119, "1小时"}})
        EXPECT_EQ(DateUtil::stringWithMinutes(minutes), text);
    for (const auto& [seconds, text] : {std::pair(0, "00:00:00"), {3725, "01:02:05"}, {360000, "100:00:00"}})
        EXPECT_EQ(DateUtil::stringWithSeconds(seconds), text);
}

TEST(Questions, NameOnlyWhatIsKnownOfAMeeting) {
    const QDateTime start({2024, 3, 3}, {8, 5});
    EXPECT_EQ(questionAbout("取消吗？", "转行", start, "咖啡"), "取消吗？\n03-03 08:05 · 咖啡\n转行");
    EXPECT_EQ(questionAbout("取消吗？", "转行", start), "取消吗？\n03-03 08:05\n转行");
    EXPECT_EQ(questionAbout("取消吗？", {}, {}, "咖啡"), "取消吗？\n咖啡");
    EXPECT_EQ(questionAbout("取消吗？", {}, {}), "取消吗？");
}

TEST(PhoneTexts, OnlyAWholeNumberIsShownAndThenMasked) {
    EXPECT_EQ(StringUtil::phoneConvert("13800138000"), "138****8000");
    EXPECT_TRUE(StringUtil::phoneConvert("1380013800").isNull());
}

} // namespace

} // namespace mirovo
