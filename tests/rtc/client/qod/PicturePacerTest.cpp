#include "rtc/src/client/qod/PicturePacer.h"

#include <gtest/gtest.h>

namespace {

using rtc::qod::Ms, rtc::qod::PicturePacer;

TEST(PicturePacer, ALimitOfNextToNothingHoldsNoPictureUpOnceItHasRisen) {
    for (const uint32_t lowLimit : {0, 2000}) {
        PicturePacer pacer;
        const rtc::Bytes payload(1000);
        pacer.keeps({}, payload, lowLimit, 0);
        pacer.keeps({}, payload, lowLimit, 0);
        int sent = 0;
        for (Ms now = 0; now < 1000; now += 30)
            sent += pacer.takeDue(200'000, now).has_value();
        EXPECT_EQ(sent, 1) << lowLimit;
    }
}

} // namespace
