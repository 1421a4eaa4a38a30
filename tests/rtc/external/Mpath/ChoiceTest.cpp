#include "rtc/external/src/Mpath/PathChoice.h"

#include <gtest/gtest.h>

using namespace Mpath;

namespace {

struct Step {
    unsigned atMs;
    PathChoice::Candidates candidates;
    std::tuple<int, int, int> firstSecondPercent;
};

/// The ticks wrap on the way.
void expectSteps(bool smooth, std::initializer_list<Step> steps) {
    PathChoice choice;
    for (const Step& step : steps) {
        choice.evaluate(step.candidates, smooth, step.atMs - 5000);
        EXPECT_EQ(std::tuple(choice.first(), choice.second(), choice.percent()), step.firstSecondPercent) << step.atMs;
    }
}

TEST(Choice, SwitchesTheSoonerTheLargerTheLead) {
    expectSteps(false, {{0, {{{0}, {70}, {70}}}, {1, NoPath, 100}},
                        {16000, {{{80}, {70}}}, {1, NoPath, 100}},
                        {16001, {{{80}, {70}}}, {0, NoPath, 100}},
                        {16002, {{{30}, {90}}}, {1, NoPath, 100}},
                        {16003, {{{30}, {90, true}}}, {0, NoPath, 100}},
                        {16004, {{{0}, {90, true}}}, {NoPath, NoPath, 100}}});
}

TEST(Choice, MovesTrafficInStepsWhenSmooth) {
    const PathChoice::Candidates zero{{{90}, {10}, {10}}}, one{{{10}, {90}, {10}}}, two{{{10}, {10}, {90}}};
    expectSteps(true, {{0, zero, {0, NoPath, 100}},
                       {1000, one, {1, 0, 25}},
                       {9000, one, {1, 0, 50}},
                       {10000, one, {1, 0, 60}},
                       {11000, two, {2, 1, 40}}, // the larger share stays in use
                       {12000, zero, {0, 1, 40}},
                       {13000, one, {1, 0, 70}}, // back to the second
                       {15500, one, {1, 0, 95}},
                       {16000, one, {1, NoPath, 100}}});
}

} // namespace
