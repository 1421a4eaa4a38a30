// When a session calls its servers; the clock stands still.
#include "rtc/external/src/Client/media/LinkState.h"

#include "rtc/src/clock/Clock.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace Client {
namespace {

struct LinkStates : testing::Test {
    void connect() {
        EXPECT_TRUE(state.begin(/*isEarly=*/false, {}));
        EXPECT_TRUE(state.succeed());
        heard.restart();
    }
    bool isDueAfter(std::chrono::milliseconds span) {
        clock.advance(span - 1ms);
        const bool early = state.begin(false, heard.elapsed());
        clock.advance(1ms);
        return !early && state.begin(false, heard.elapsed());
    }

    rtc::DrivenClock clock;
    LinkState state;
    rtc::Stopwatch heard;
};

TEST_F(LinkStates, FirstFailuresAreForgivenEarlyAndThenCountToThree) {
    for (const bool isEarly : {true, true, true, true, false, false}) {
        EXPECT_TRUE(state.begin(isEarly, {}));
        EXPECT_FALSE(state.begin(isEarly, {}));
        state.fail(/*isOfNetwork=*/true);
    }
    EXPECT_EQ(state.phase(), LinkState::Phase::GivenUp);
    EXPECT_FALSE(state.begin(true, {}));
    state.onNetworkChanged();
    EXPECT_TRUE(state.begin(false, {}));
}

TEST_F(LinkStates, ALostConnectionIsReplacedHoweverLongTheNetworkIsAway) {
    connect();
    state.lose();
    EXPECT_TRUE(state.begin(false, {}));
    for (int attempt = 0; attempt < 10; ++attempt) {
        state.fail(/*isOfNetwork=*/true);
        EXPECT_TRUE(isDueAfter(1s));
    }
    state.fail(/*isOfNetwork=*/false);
    EXPECT_EQ(state.phase(), LinkState::Phase::GivenUp);
}

TEST_F(LinkStates, SilenceIsMetWithANewConnectionEverMoreRarely) {
    connect();
    for (const auto patience : {6s, 12s, 24s, 48s, 60s, 60s}) {
        EXPECT_TRUE(isDueAfter(patience));
        EXPECT_TRUE(state.isUp());
        EXPECT_TRUE(state.succeed());
    }
    clock.advance(1s);
    heard.restart();
    EXPECT_TRUE(isDueAfter(6s));
    state.fail(/*isOfNetwork=*/true);
    EXPECT_TRUE(isDueAfter(1s));
    state.fail(/*isOfNetwork=*/false);
    EXPECT_TRUE(isDueAfter(12s));
    EXPECT_TRUE(state.isUp());
}

TEST_F(LinkStates, APeerThatHasNeverBeenHeardIsNotMissed) {
    connect();
    clock.advance(1h);
    EXPECT_FALSE(state.begin(false, {}));
}

TEST_F(LinkStates, ACallThatANetworkChangeOvertakesTiesNothing) {
    EXPECT_TRUE(state.begin(false, {}));
    state.onNetworkChanged();
    EXPECT_FALSE(state.begin(false, {}));
    EXPECT_FALSE(state.succeed());
    EXPECT_TRUE(state.isKnown());
    connect();
}

} // namespace
} // namespace Client
