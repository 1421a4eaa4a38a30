// Random taps, keys and drags through the whole app on the real stack; see "Random taps" in docs/app.md.

#include "tests/app/monkey/Monkey.h"

#include "app/data/StoredLogin.h"
#include "app/data/User.h"
#include "app/main/program/Program.h"
#include "app/ui/pictures/Images.h"
#include "peers/api/sample/Pictures.h"
#include "tests/app/monkey/Journal.h"
#include "tests/app/support/FakePhotoSource.h"
#include "tests/app/support/platform/FakePlatform.h"

namespace mirovo::monkey {
namespace {

using peers::sample::Guest;
using peers::sample::Host;

constexpr int UsualActions = 600;
constexpr size_t FewestScreens = 15;

struct Walk {
    const char* name;
    peers::sample::Account account;
    int seed;
    /// Half of the walks meet a service of another make.
    peers::Manner manner = peers::chosenManner();
};

void PrintTo(const Walk& walk, std::ostream* out) {
    *out << walk.name;
}

int numberFromOutside(const char* variable, int otherwise) {
    return qEnvironmentVariableIsSet(variable) ? qEnvironmentVariableIntValue(variable) : otherwise;
}

bool hasGotAround(const Monkey::Record& record) {
    return record.screens.size() >= FewestScreens && record.roomsLeft > 0 && record.actionsInCompany > 0;
}

std::string describe(const Monkey::Record& record) {
    const auto list = [](const std::map<QString, int>& counts) {
        QStringList entries;
        for (const auto& [name, count] : counts)
            entries << name + ' ' + QString::number(count);
        return entries.join(", ").toStdString();
    };
    std::ostringstream text;
    text << record.actions << " actions on " << record.screens.size() << " screens: " << list(record.screens)
         << "\nRooms entered: " << list(record.roomsEntered) << "; left: " << record.roomsLeft
         << "; actions with the other person there: " << record.actionsInCompany << "; sign-ins: " << record.signIns
         << '\n';
    return text.str();
}

class RandomTaps : public testing::TestWithParam<Walk> {
protected:
    RandomTaps() {
        User stored;
        stored.userId = GetParam().account.id;
        stored.token = world.service.issueToken(GetParam().account);
        StoredLogin::save(stored);
        User::setShownWelcome();
    }

    void TearDown() override {
        if (HasFailure())
            journal::print();
        world.service.behave();
    }

    TestClock clock;
    World world{GetParam().manner};
    Program program;
    // Neither a browser engine nor a file dialog may open.
    QStringList webCalls;
    FakeWebEngine web{webCalls};
    FakePhotoSource photos{imageWithData(*peers::sample::paint(peers::sample::avatarPath(7, true)))};
};

TEST_P(RandomTaps, FindNothing) {
    const int seed = numberFromOutside("MIROVO_MONKEY_SEED", GetParam().seed);
    const int actions = numberFromOutside("MIROVO_MONKEY_ACTIONS", UsualActions);
    std::cout << "MIROVO_MONKEY_SEED=" << seed << std::endl;
    ASSERT_TRUE(program.launch());
    Monkey monkey(program.window(), clock, world, GetParam().account.id, seed);
    const Monkey::Record& record = monkey.record();

    // The stack's timing can send a seed another way, so a walk that hasn't got around yet goes on.
    while (record.actions < actions || (!hasGotAround(record) && record.actions < actions + 4 * UsualActions))
        monkey.act();
    monkey.finish();

    std::cout << describe(record);
    EXPECT_TRUE(hasGotAround(record));
}

INSTANTIATE_TEST_SUITE_P(As, RandomTaps,
                         testing::Values(Walk{"Host", Host, 1}, Walk{"HostAbroad", Host, 2, peers::Manner::Foreign},
                                         Walk{"Guest", Guest, 3},
                                         Walk{"GuestAbroad", Guest, 4, peers::Manner::Foreign}),
                         [](const auto& walk) { return walk.param.name; });

} // namespace
} // namespace mirovo::monkey
