#include "rtc/src/client/room/media/AdaptationRules.h"

#include "peers/room/Feed.h"
#include "rtc/src/client/room/RoomStatistics.h"

#include <gtest/gtest.h>

namespace {

using namespace vyx;

const MediaProfile profile;

TEST(AdaptationRules, TheCameraGivesUpFrameRateAndThenItsTopLayer) {
    const struct {
        LayerLevels wanted;
        uint32_t budget;
        uint32_t frameRate;
        int fecPercent;
        LayerLevels sent;
    } cases[] = {
        {{7, 0, 15}, 655'840, 30, 0, {7, 0, 15}}, {{7, 0, 15}, 655'839, 30, 0, {7, 0, 14}},
        {{7, 0, 15}, 207'520, 30, 0, {1, 0, 1}},  {{7, 0, 15}, 207'519, 30, 0, {7, 15, 0}},
        {{0, 0, 15}, 303'720, 15, 0, {0, 0, 15}}, {{0, 0, 15}, 374'720, 30, 100, {0, 0, 1}},
        {{0, 0, 15}, 30'000, 30, 0, {2, 0, 0}},   {{7, 7, 15}, 0, 30, 0, {}},
    };
    for (const auto& [wanted, budget, frameRate, fecPercent, sent] : cases)
        EXPECT_EQ(fitCameraLevels(profile.getVideoLayersProfile(), wanted, budget, frameRate, fecPercent), sent)
            << budget;
}

TEST(AdaptationRules, WhatTheServerAsksOfALossyUploadIsSentFluently) {
    const VideoLayersProfile& camera = profile.getVideoLayersProfile();
    for (const int loss : {0, 5, 10, 20, 30}) {
        for (uint32_t upload = 100'000; upload < 1'500'000; upload += 10'000) {
            const LayerLevels asked = peers::fluentWithin(camera, {0, 0, 15}, upload, loss);
            const uint32_t budget = lessRepeats(upload, upload, uint8_t(loss * 255 / 100));
            const LayerLevels sent = fitCameraLevels(camera, asked, budget, 30, videoFecPercentFor(loss, 0));
            // Level 4 has 8 frames a second.
            for (int spatial = 0; spatial < 3; ++spatial)
                EXPECT_GE(sent[spatial], std::min<int>(asked[spatial], 4)) << upload << " with " << loss << " % loss";
        }
    }
}

TEST(AdaptationRules, TheScreenNeverGivesUpALayer) {
    const VideoLayersProfile& screen = profile.getScreenLayersProfile();
    EXPECT_EQ(levelsWithin(screen, {3, 3, 3, 3}), (LayerLevels{3, 15}));
    const ScreenFit fit = fitScreenLevels(screen, {15, 15}, 150'000, 0);
    EXPECT_EQ(fit.levels, (LayerLevels{3, 3}));
    EXPECT_EQ(fit.cost, 144'500);
    EXPECT_EQ(fitScreenLevels(screen, {15, 15}, 12'000, 0).levels, (LayerLevels{2, 15}));
    EXPECT_EQ(fitScreenLevels(screen, {15, 15}, 0, 0).levels, (LayerLevels{15, 15}));
}

TEST(AdaptationRules, ProtectionRisesAtOnceAndFallsLate) {
    const std::array<int, 3> cases[] = {{1, 100, 0},   {2, 0, 0},    {4, 100, 20},   {5, 0, 20},   {9, 40, 40},
                                        {10, 100, 40}, {22, 60, 80}, {22, 100, 100}, {25, 0, 100}, {255, 100, 100}};
    for (const auto& [loss, current, next] : cases)
        EXPECT_EQ(videoFecPercentFor(loss, current), next) << loss << " after " << current;
    EXPECT_TRUE(audioFecFor(5, false) && audioFecFor(2, true));
    EXPECT_FALSE(audioFecFor(4, false) || audioFecFor(1, true));
    EXPECT_EQ(lessRepeats(1'000'000, 500'000, 51), 900'000);
    EXPECT_EQ(lessRepeats(1'000'000, 30'000'000, 255), 500'000);
}

TEST(AdaptationRules, Grades) {
    const std::array<uint32_t, 5> cases[] = {{10, 0, 0, 0, 3},   {10, 0, 0, 5, 5},   {10, 0, 0, 1, 1},
                                             {100, 0, 0, 5, 4},  {100, 5, 20, 5, 3}, {300, 10, 40, 5, 2},
                                             {2000, 0, 0, 5, 1}, {10, 30, 0, 5, 1}};
    for (const auto& [rtt, loss, jitter, cap, grade] : cases)
        EXPECT_EQ(qualityGrade(rtt, loss, jitter, cap), grade) << rtt << ' ' << loss << ' ' << jitter << ' ' << cap;
}

TEST(RoomStatistics, RowsAreFlattenedForTheLog) {
    EXPECT_EQ(flattenStatistics("Send Statistic:\r\n  Packets:        12\r\n"), "SendStatistic: Packets:12, ");
    EXPECT_EQ(flattenStatistics(std::nullopt), "N/A");
}

} // namespace
