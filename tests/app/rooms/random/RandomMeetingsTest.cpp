#include "tests/app/rooms/random/RandomMeeting.h"

#include <gtest/gtest.h>

namespace mirovo {
namespace {

int numberFromOutside(const char* variable, int otherwise) {
    return qEnvironmentVariableIsSet(variable) ? qEnvironmentVariableIntValue(variable) : otherwise;
}

TEST(RandomMeetings, KeepTheirRules) {
    const int first = numberFromOutside("MIROVO_MEETING_SEED", 1);
    const int count = numberFromOutside("MIROVO_MEETINGS", 100);
    int bad = 0;
    for (int seed = first; seed < first + count; ++seed) {
        if (const auto report = RandomMeeting(seed).run()) {
            ++bad;
            ADD_FAILURE() << "MIROVO_MEETING_SEED=" << seed << "\n" << report->toStdString();
        }
    }
    std::cout << bad << " of " << count << " meetings broke a rule\n";
}

} // namespace
} // namespace mirovo
