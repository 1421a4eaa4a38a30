#include "rtc/src/client/qod/JamVerdict.h"

#include <gtest/gtest.h>

namespace {

using rtc::qod::Jam, rtc::qod::JamVerdict, rtc::qod::Ms;

TEST(JamVerdict, AJamIsCertainOnceTheWayOutIsFullTooOrNothingIsHeardOfIt) {
    // The way in is full from 1000 to 1600, and counts as jammed from 1300 on.
    const auto verdicts = [](std::initializer_list<std::pair<Ms, Ms>> sentAndQueue) {
        JamVerdict verdict;
        auto next = sentAndQueue.begin();
        std::string seen;
        for (Ms now = 0; now <= 2500; now += 100) {
            for (; next != sentAndQueue.end() && next->first + 300 <= now; ++next)
                verdict.onArrival(-7000 + next->second, next->first,
                                  now < 1000 || now > 1600 ? std::nullopt : std::optional(1000), now);
            const char letter = "-?!"[int(verdict.judge(now >= 1300, now))];
            if (seen.empty() || seen.back() != letter)
                seen += letter;
        }
        return seen;
    };
    EXPECT_EQ(verdicts({{200, 0}, {950, 0}}), "-?!") << "it was free before the jam";
    EXPECT_EQ(verdicts({{200, 0}, {950, 0}, {1200, 150}}), "-?!");
    EXPECT_EQ(verdicts({{200, 0}, {950, 150}}), "-!");
    EXPECT_EQ(verdicts({{200, 0}, {950, 150}, {1400, 0}}), "-!") << "the queues have drained";
    EXPECT_EQ(verdicts({{200, 0}, {1000, 0}}), "-");
    EXPECT_EQ(verdicts({{200, 0}, {1200, 0}}), "-?-");
    EXPECT_EQ(verdicts({{200, 0}, {1000, 0}, {1400, 150}}), "-!");
}

} // namespace
