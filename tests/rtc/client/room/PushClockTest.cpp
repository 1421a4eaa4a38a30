#include "rtc/src/client/room/publish/PushClock.h"

#include <gtest/gtest.h>

namespace {

TEST(PushClock, TheSoundStaysWithThePictureThroughAGapAndASlowSoundCard) {
    constexpr int FrameMs = 32;
    constexpr int FramesAnHour = 3'600'000 / FrameMs;
    vyx::PushClock clock;
    int64_t nowMs = 5000;
    double soundTicks = 700'000;
    uint32_t last = 0;
    for (int frame = 0; frame < FramesAnHour; ++frame, nowMs += FrameMs) {
        soundTicks += FrameMs * vyx::PushClock::TicksPerMs * 0.9999;
        if (frame == 1000)
            nowMs += 300;
        const uint32_t sound = clock.relativeMs(false, uint32_t(int64_t(soundTicks)), nowMs);
        EXPECT_TRUE(sound > last || frame == 0);
        last = sound;
    }
    nowMs -= FrameMs;
    EXPECT_NEAR(last, clock.relativeMs(true, 0, nowMs), 5);
}

} // namespace
