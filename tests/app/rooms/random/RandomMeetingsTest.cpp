// Meetings in which chance decides what happens; see "Random meetings" in docs/rooms.md.

#include "tests/app/rooms/random/RandomMeeting.h"

#include <gtest/gtest.h>

#include <QLoggingCategory>

namespace mirovo {
namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int UsualMeetings = 5;
#else
constexpr int UsualMeetings = 60;
#endif

/// The parameter is the test's place among those that share the work.
class RandomMeetings : public testing::TestWithParam<int> {
protected:
    // Lost answers are part of the game.
    void SetUp() override { QLoggingCategory::setFilterRules("mirovo.http=false"); }

    static void play(int seed) {
        std::cout << "MIROVO_MEETING_SEED=" << seed << std::endl;
        if (const auto report = RandomMeeting(seed).run())
            ADD_FAILURE() << "MIROVO_MEETING_SEED=" << seed << '\n' << report->toStdString();
    }
};

TEST_P(RandomMeetings, LeaveEverybodyWithWhatIsSo) {
    if (qEnvironmentVariableIsSet("MIROVO_MEETING_SEED")) {
        if (GetParam() > 0)
            GTEST_SKIP() << "the first test plays that meeting";
        return play(qEnvironmentVariableIntValue("MIROVO_MEETING_SEED"));
    }
    const int count =
        qEnvironmentVariableIsSet("MIROVO_MEETINGS") ? qEnvironmentVariableIntValue("MIROVO_MEETINGS") : UsualMeetings;
    for (int seed = GetParam() * count + 1; seed <= (GetParam() + 1) * count; ++seed)
        play(seed);
}

INSTANTIATE_TEST_SUITE_P(Part, RandomMeetings, testing::Range(0, 4));

} // namespace
} // namespace mirovo
