#include "rtc/src/Common/transport/PairState.h"

#include <gtest/gtest.h>

namespace Common::test {
namespace {

using Life = PairState::Life;
using Reach = PairState::Reach;

PairState in(Life life) {
    PairState state;
    state.moveTo(life);
    return state;
}

TEST(PairState, OnlyAnUnreleasedConnectionComesBack) {
    for (const Life from : {Life::Connecting, Life::Connected, Life::Lost, Life::Released, Life::Closed, Life::Ended}) {
        for (const Life to :
             {Life::Connecting, Life::Connected, Life::Lost, Life::Released, Life::Closed, Life::Ended}) {
            PairState state = in(from);
            state.moveTo(to);
            EXPECT_EQ(state.life(), from >= Life::Released ? std::max(from, to) : to);
        }
    }
}

TEST(PairState, ThePartnerCarriesTheTrafficWhileTheConnectionDoesNot) {
    PairState up = in(Life::Connected);
    const PairState down = in(Life::Lost);
    PairState state;
    state.setPartner(up, 5000);
    EXPECT_EQ(state.reach(), Reach::Up);
    EXPECT_FALSE(state.isPartnerInDoubt(5499));
    EXPECT_TRUE(state.isPartnerInDoubt(5500));
    EXPECT_FALSE(state.isChoiceDue(7000));
    up.setHeard();
    state.setPartner(up, 5600);
    EXPECT_FALSE(state.isPartnerInDoubt(5999));
    state.choose(5999);
    EXPECT_FALSE(state.isOnPartner());
    EXPECT_TRUE(state.isChoiceDue(6000));
    state.choose(6000);
    EXPECT_TRUE(state.isOnPartner());

    state.moveTo(Life::Connected);
    EXPECT_FALSE(state.isOnPartner() || state.isChoiceDue(9000));
    state.moveTo(Life::Lost);
    EXPECT_TRUE(state.isOnPartner());
    EXPECT_EQ(state.switches(), 3u);
    state.setPartner(down, 9000);
    EXPECT_FALSE(state.isOnPartner());
    EXPECT_EQ(state.reach(), Reach::Lost);

    // One that is lost waits for nothing.
    state.setPartner(up, 9000);
    EXPECT_TRUE(state.isOnPartner());
    state.moveTo(Life::Released);
    state.setPartner(up, 9000);
    EXPECT_FALSE(state.isOnPartner() || state.isPartnerUp());
    EXPECT_EQ(state.reach(), Reach::Lost);
}

TEST(PairState, OnlyALostPartnerIsMissed) {
    PairState state = in(Life::Connected);
    EXPECT_FALSE(state.isPartnerMissed(9000));
    state.setPartner(in(Life::Connected), 9000);
    EXPECT_FALSE(state.isPartnerMissed(12000));
    state.setPartner(in(Life::Released), 12000);
    EXPECT_FALSE(state.isPartnerMissed(14999));
    EXPECT_TRUE(state.isPartnerMissed(15000));
    state.awaitPartner(15000);
    EXPECT_FALSE(state.isPartnerMissed(17999));
}

} // namespace
} // namespace Common::test
