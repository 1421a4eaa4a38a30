#include "rtc/src/Common/transport/BlockageWatch.h"

#include <gtest/gtest.h>

namespace Common::test {
namespace {

using Verdict = BlockageWatch::Verdict;

struct Look {
    unsigned now;
    bool tcpHasAnswered;
    Verdict verdict;
};

TEST(BlockageWatch, OnlyTcpAloneMeansThatUdpIsBlocked) {
    const std::pair<const char*, std::vector<Look>> cases[] = {
        {"blocked",
         {{0, true, Verdict::Ask},
          {10, false, Verdict::None},
          {40, true, Verdict::None},
          {999, true, Verdict::None},
          {1000, true, Verdict::Blocked}}},
        {"an outage, and UDP blocked after it",
         {{0, false, Verdict::Ask},
          {1000, false, Verdict::None},
          {25000, false, Verdict::None},
          {25010, true, Verdict::Ask},
          {25020, false, Verdict::None},
          {25100, true, Verdict::None},
          {27009, true, Verdict::None},
          {27010, true, Verdict::Blocked}}},
        {"a slow network",
         {{0, false, Verdict::Ask},
          {1000, false, Verdict::None},
          {1500, true, Verdict::Ask},
          {2000, false, Verdict::None},
          {3000, true, Verdict::None},
          {3500, true, Verdict::Blocked}}},
    };
    for (const auto& [name, looks] : cases) {
        BlockageWatch watch;
        for (const Look& look : looks)
            EXPECT_EQ(watch.judge(look.tcpHasAnswered, look.now), look.verdict) << name << " at " << look.now;
    }
}

} // namespace
} // namespace Common::test
