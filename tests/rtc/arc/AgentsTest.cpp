#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/external/src/Group/Group.h"
#include "rtc/external/src/Message/Message.h"
#include "rtc/external/src/SipRouter/SipRouter.h"
#include "rtc/external/src/User/User.h"
#include "rtc/external/src/UserStorage/UserStorage.h"
#include "rtc/external/src/VYX/VYX.h"
#include "tests/rtc/arc/Access.h"
#include "tests/support/Eventually.h"

#include <thread>

using namespace Common;
using support::eventually;

namespace {

/// Refuses every call, with the object that it was meant for and the user who made it.
struct Mirror final : ObjectServer {
    bool __ex(const Handle<ServerCall>& call, const String&, const Handle<IputStream>&) override {
        throw Exception(peers::paramOf(call, "id") + " for " + peers::callerOf(call).userId);
    }
};

std::string refusal(bool result) {
    return result ? "none" : getLastReason().str();
}

} // namespace

TEST_F(Access, CreatesAnAccountAndUsesItsServices) {
    Arc_AcOpen();
    ASSERT_TRUE(nextProvision());
    String userId, userName;
    ASSERT_TRUE(
        Arc_AcGetAgent(ArcUserEntry)->createUser({{"username", "cy"}}, "secret-cy", true, {}, userId, userName));
    EXPECT_FALSE(Arc_AcGetAgent(ArcGroup));
    EXPECT_FALSE(Arc_AcGetAgent(ArcRoom));
    EXPECT_FALSE(Arc_AcGetAgent(ARC_SERVICE<rtc::User::UserAgent>{11}));

    const auto user = Arc_AcGetAgent(ArcUser);
    signIn("cy");
    EXPECT_EQ(Arc_AcGetUid(), userId.str());
    StrStrMap props;
    EXPECT_TRUE(user->setUserProps({{"Public.Mood", "fine"}}));
    EXPECT_TRUE(user->getUserProps({"Public.Mood"}, props));
    EXPECT_EQ(props, (StrStrMap{{"Public.Mood", "fine"}}));

    StrIntMap statuses;
    EXPECT_TRUE(Arc_AcGetAgent(ArcAccountEntry)->getAccountStatus(*Arc_AcGetAid(), statuses));
    EXPECT_EQ(statuses.count("<UnifiedSession>"), 1);
    rtc::Message::BoxStateMap boxes;
    long long time = 0;
    EXPECT_TRUE(Arc_AcGetAgent(ArcMessage)->getUpdateBoxs(0, boxes, time));
}

TEST_F(Access, AgentsReachTheirObjectsAsWhoeverIsSignedIn) {
    for (const char* name : {"#CallServerEx", "#SipRouter", "#VYXE", "#Room", "#UserStoragePub", "#Group", "#Status"})
        cloud.addObject(name, makeHandle<Mirror>());
    signIn("ann");
    const std::string byAnn = " for " + annId;
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcCallServer)->inform(1, {})), "#CallServerEx" + byAnn);
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcSipRouter)->sendMessage("")), "#SipRouter" + byAnn);
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcRoomEntry, "#Room/1")->cancelReserve(1, {})), "#VYXE" + byAnn);
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcUserStorage)->remove("")), "#UserStoragePub" + byAnn);
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcGroup)->setProps({})), "#Group/" + annId + byAnn);
    Status::StatusMap statuses;
    long long version = 0;
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcStatus)->refreshStatuses({}, {}, 0, 0, statuses, version)), "#Status" + byAnn);

    const auto kept = Arc_AcGetAgent(ArcRoom, "#Room/1");
    const VYX::VYXIAgent givenBack = *Arc_AcGetAgent(ArcRoom, "#Room/2");
    Arc_AcSignOut();
    EXPECT_EQ(nextChange(), idle());
    signIn("bob");
    EXPECT_EQ(refusal(Arc_AcGetAgent(ArcGroup)->setProps({})), "#Group/" + bobId + " for " + bobId);
    EXPECT_EQ(refusal(kept->notify("", {}, "")), "#Room/1 for " + bobId);
    EXPECT_NE(refusal(givenBack.notify("", {}, "")), "#Room/2 for " + bobId);
}

TEST_F(Access, EveryCallEndsWhenTheSessionDoes) {
    signIn("ann");
    std::atomic<int> begun = 0, ended = 0, succeeded = 0;
    const auto call = [&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            std::shared_ptr user = begun - ended < 20 ? Arc_AcGetAgent(ArcUser) : nullptr;
            if (user) {
                const auto onEnd = [&, user](int result, const auto& reply) {
                    succeeded += user->setUserProps_end(result, reply);
                    ++ended;
                };
                ++begun;
                user->setUserProps_begin(makeAsync(onEnd), {{"a", "b"}});
            }
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    };
    const auto trafficFlows = [&] {
        return eventually([&, before = succeeded.load()] { return succeeded > before + 40; });
    };
    {
        const std::jthread callers[] = {std::jthread(call), std::jthread(call)};
        EXPECT_TRUE(trafficFlows());
        Arc_AcSignOut();
        EXPECT_EQ(nextChange(), idle());
        signIn("bob");
        EXPECT_TRUE(trafficFlows());
        Arc_AcClose();
    }
    EXPECT_TRUE(eventually([&] { return ended == begun; }));
}
