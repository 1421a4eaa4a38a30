#include "rtc/src/client/qod/JamDetector.h"

#include <gtest/gtest.h>

namespace {

using rtc::qod::JamDetector, rtc::qod::Ms;

TEST(JamDetector, OnlyAFullQueueWithoutReportsIsAJam) {
    struct Case {
        const char* name;
        Ms reportEvery;
        Ms queue;
        bool packetsArrive;
        bool isJam;
    };
    for (const Case& link : {Case{"a jam", 5000, 200, true, true}, Case{"a queue", 200, 200, true, false},
                             Case{"lost reports", 5000, 10, true, false}, Case{"an outage", 5000, 200, false, false},
                             Case{"a clock that was set", 5000, 3'600'000, true, false}}) {
        JamDetector detector;
        bool isJammed = false;
        for (Ms now = 0; now < 4000; now += 20) {
            const bool isGood = now < 2000;
            if (now % (isGood ? 200 : link.reportEvery) == 0)
                detector.onReport(now);
            if (isGood || link.packetsArrive)
                detector.onPacket(-7000 + (isGood ? 0 : link.queue), now);
            isJammed = detector.isJammed(now);
        }
        EXPECT_EQ(isJammed, link.isJam) << link.name;
    }
}

} // namespace
