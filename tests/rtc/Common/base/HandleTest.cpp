#include "Common/Handle.h"

#include "Common/Exception.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/base/InParallel.h"

#include <gmock/gmock.h>

namespace Common {
namespace {

using namespace std::chrono_literals;

struct Left : virtual Shared {};
struct Right : virtual Shared {
    int value = 7;
};

struct Both : Left, Right {
    explicit Both(std::function<void()> onDeath = [] {}) : onDeath(std::move(onDeath)) {}
    ~Both() override { onDeath(); }
    std::function<void()> onDeath;
};

struct OnlyDeclared;

TEST(Handle, AllViewsOfAnObjectShareOneCount) {
    int deaths = 0;
    Handle<Left> left = makeHandle<Both>([&] { ++deaths; });
    Handle<Right> right = Handle<Right>::dynamicCast(left);
    Handle<Shared> any = right;
    EXPECT_EQ(right->value, 7);

    const Handle<Right>& same = right;
    right = same;
    left.reset();
    right = nullptr;
    Handle<Shared> last = std::move(any);
    EXPECT_FALSE(any);
    EXPECT_EQ(deaths, 0);
    last = {};
    EXPECT_EQ(deaths, 1);
}

TEST(Handle, AFailedCastIsEmptyAndKeepsNoReference) {
    struct Other : virtual Shared {};
    int deaths = 0;
    EXPECT_FALSE(Handle<Other>::dynamicCast(makeHandle<Both>([&] { ++deaths; })));
    EXPECT_EQ(deaths, 1);
    EXPECT_FALSE(Handle<Other>::dynamicCast(Handle<Both>()));
}

TEST(Handle, AnEmptyOneThrows) {
    const Handle<OnlyDeclared> empty;
    try {
        Handle<OnlyDeclared>(empty).operator->();
        FAIL();
    } catch (const Exception& error) {
        EXPECT_STREQ(error.what(), "null pointer");
        EXPECT_THAT(error.location().str(), testing::ContainsRegex("Handle.h:[0-9]+$"));
    }
}

TEST(Handle, ADyingObjectIsNotRevivedAndMayUseItsLastHandle) {
    Handle<Both> handle;
    Both* object = nullptr;
    handle = object = new Both([&] {
        EXPECT_FALSE(Handle<Both>::ifAlive(object));
        EXPECT_FALSE(handle);
        handle.reset();
    });
    EXPECT_EQ(Handle<Both>::ifAlive(object), handle);
    handle.reset();
}

TEST(Handle, OneHandleServesManyThreads) {
    std::atomic<int> alive = 0;
    Handle<Right> shared;
    inParallel(20000, [&](int thread, int) {
        if (thread == 0) {
            ++alive;
            shared = makeHandle<Both>([&] { --alive; });
        } else if (const Handle<Right> mine = thread == 1 ? Handle<Right>(std::move(shared)) : shared) {
            ASSERT_EQ(mine->value, 7);
        }
    });
    shared.reset();
    EXPECT_EQ(alive, 0);
}

TEST(Exception, KnowsWhereItWasMade) {
    EXPECT_EQ(Exception("why").location(), String(__FILE__) + ":" + String(__LINE__));
    EXPECT_EQ(Exception("why", "a.cpp", 0).location(), "a.cpp:0");
    EXPECT_EQ(Exception("why", "far away").location(), "far away");
}

class DelayRelease : public testing::Test {
protected:
    ~DelayRelease() override { flushAfter(10s); }

    void park(char name) {
        delayRelease(makeHandle<Both>([this, name] { released += name; }));
    }
    const std::string& flushAfter(std::chrono::milliseconds span) {
        clock.advance(span);
        flushDelayRelease();
        return released;
    }

    rtc::DrivenClock clock;
    std::string released;
};

TEST_F(DelayRelease, WithoutMoreParkingAllGoAfterTenSeconds) {
    park('a');
    EXPECT_EQ(flushAfter(4999ms), "");
    park('b');
    EXPECT_EQ(flushAfter(5000ms), "");
    EXPECT_EQ(flushAfter(1ms), "ab");
}

TEST_F(DelayRelease, SteadyParkingMakesThemDueButOnlyAFlushDestroys) {
    park('a');
    clock.advance(5s);
    park('b');
    EXPECT_EQ(flushAfter(5s), "");
    park('c');
    EXPECT_EQ(released, "");
    EXPECT_EQ(flushAfter(0s), "a");
}

TEST_F(DelayRelease, ADestructorMayWaitForAThreadThatParks) {
    delayRelease(makeHandle<Both>([this] { std::jthread([this] { park('b'); }); }));
    EXPECT_EQ(flushAfter(10s), "");
    EXPECT_EQ(flushAfter(10s), "b");
}

} // namespace
} // namespace Common
