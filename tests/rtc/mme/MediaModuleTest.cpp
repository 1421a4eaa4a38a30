#include "rtc/mme/common/MediaModule.h"
#include "rtc/mme/MmeLog.h"
#include "rtc/mme/common/EventListeners.h"
#include "rtc/mme/common/ModuleTimer.h"
#include "rtc/mme/common/QualityRating.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

namespace {

using namespace rtc;
using namespace std::chrono_literals;

struct Engine {
    ModuleTask task;
    ModuleTimer timer{};
    std::shared_ptr<int> alive = std::make_shared<int>();
};

class MediaModuleTest : public testing::Test {
protected:
    int start() {
        return module.start([](ModuleTask task) { return std::make_unique<Engine>(Engine{task}); }, [] {});
    }
    Engine& engine() {
        return *module.enter().get([](Engine& running) { return &running; });
    }
    int Mod_SetPort(int port) {
        return module.enter()
            .require(port != 0, "invalid port.")
            .run([&](Engine&) { return Zos_Result(port > 0); })
            .log("port %d.", port);
    }

    DrivenClock clock;
    support::ZosRuntime runtime;
    MediaModule<Engine> module{mvcLog, "TEST"};
};

TEST_F(MediaModuleTest, ACallIsRefusedOrRunAndSaysWhich) {
    EXPECT_EQ(Mod_SetPort(1), ZOS_FAILED);
    EXPECT_EQ(module.start([](ModuleTask) { return nullptr; }, [] { FAIL(); }), ZOS_FAILED);
    EXPECT_EQ(Mod_SetPort(0), ZOS_FAILED);
    EXPECT_FALSE(runtime.logged("SetPort"));

    ASSERT_EQ(start(), ZOS_OK);
    EXPECT_EQ(Mod_SetPort(0), ZOS_FAILED);
    EXPECT_EQ(Mod_SetPort(-1), ZOS_FAILED);
    EXPECT_EQ(Mod_SetPort(1), ZOS_OK);
    EXPECT_TRUE(runtime.logged("ERROR: Mod_SetPort invalid port.\n"));
    EXPECT_FALSE(runtime.logged("port 0."));
    EXPECT_TRUE(runtime.logged("ERROR: SetPort port -1.\n"));
    EXPECT_TRUE(runtime.logged("INFO: SetPort port 1.\n"));
}

TEST_F(MediaModuleTest, WorkOfAnEarlierRunNeverRuns) {
    start();
    const ModuleTask earlier = engine().task;
    earlier.post([] { FAIL(); });
    engine().timer.startOnce(earlier, 10ms, [] { FAIL(); });
    const auto late = earlier.locked([] { FAIL(); });
    module.stop();
    EXPECT_EQ(module.taskId(), ZOS_TASK_NONE);

    ASSERT_EQ(start(), ZOS_OK);
    earlier.post([] { FAIL(); });
    late();
    runtime.loop().runFor(clock, 1s);
}

TEST_F(MediaModuleTest, ItsOwnWorkMayStopIt) {
    start();
    const std::weak_ptr alive = engine().alive;
    engine().timer.startPeriodic(engine().task, 10ms, [&] {
        module.stop();
        EXPECT_FALSE(alive.expired());
        EXPECT_EQ(start(), ZOS_FAILED) << "there are never two engines";
    });
    runtime.loop().runFor(clock, 1s);
    EXPECT_TRUE(alive.expired());
    EXPECT_EQ(start(), ZOS_OK);
}

TEST(EventListeners, AreToldByTheirMasksAndMayRemoveEachOther) {
    struct Event {
        uint32_t id;
    };
    EventListeners<Event> listeners;
    const char keys[3]{};
    std::string told;
    listeners.setCallback([&](const Event&) { told += "single "; });
    listeners.setMaskBits(1 << 5, false);
    listeners.add(
        keys + 2, [&](const Event&) { told += "third "; }, 1 << 5);
    listeners.add(
        keys + 1, [&](const Event&) { told += "second "; }, ~0u);
    listeners.add(
        keys,
        [&](const Event&) {
            listeners.remove(keys);
            listeners.remove(keys + 1);
            told += "first ";
        },
        ~0u);
    EXPECT_EQ(listeners.add(keys, {}, 0), ZOS_FAILED);

    listeners.notify({5});
    listeners.notify({6});
    EXPECT_EQ(told, "first third single ");
}

TEST(QualityRating, FallsWithDelayLossAndJitter) {
    EXPECT_EQ(rateQuality(-1, 1, 1), 5u);
    EXPECT_EQ(rateQuality(10, 10, 1), 4u);
    EXPECT_EQ(rateQuality(300, 5, 30), 3u);
    EXPECT_EQ(rateQuality(500, 10, 60), 2u);
    EXPECT_EQ(rateQuality(1000, 20, 100), 1u);
    EXPECT_EQ(rateQuality(10, 30, 1), 1u);
}

} // namespace
