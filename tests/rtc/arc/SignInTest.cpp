#include "rtc/arc/ArcClientListener.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/src/clock/Clock.h"
#include "rtc/src/util/Json.h"
#include "rtc/src/zos/Log.h"
#include "tests/rtc/arc/Access.h"
#include "tests/support/Eventually.h"

#include <future>
#include <gmock/gmock.h>

using namespace std::chrono_literals;
using peers::CloudFault, support::eventually;

namespace {

int clientStatus() {
    int reason = 0;
    return Arc_AcRetainClient()->getStatus(reason);
}

} // namespace

TEST_F(Access, SignsInAndOutAndInAsAnotherUser) {
    Arc_CfgSetLogLevel(~0u);
    Zos_CfgSetLogLevel(~0u);
    ASSERT_EQ(Arc_AcOpen(), ZOS_OK);
    EXPECT_EQ(Arc_AcGetUid(), std::nullopt);
    EXPECT_EQ(Arc_AcSignOut(), ZOS_FAILED);

    for (const auto& [name, userId] : {std::pair<std::string, std::string>("ann", annId), {"bob", bobId}}) {
        signIn(name);
        EXPECT_EQ(Arc_AcSignIn(true), ZOS_OK);
        EXPECT_TRUE(cloud.isOnline(name));
        EXPECT_EQ(Arc_AcGetAid(), "[username:" + name + "@" + peers::Cloud::Domain + "]");
        EXPECT_EQ(Arc_AcGetUid(), userId);
        EXPECT_THAT(cloud.clientProperties(name),
                    testing::IsSupersetOf(Common::StrStrMap{{"DeviceId", Arc_CfgGetDeviceId()},
                                                            {"__client", Arc_CfgGetAppId() + Arc_CfgGetDeviceId()},
                                                            {"ForceFlag", "0"}}));

        EXPECT_EQ(Arc_AcSignOut(), ZOS_OK);
        EXPECT_EQ(nextChange(), idle());
        EXPECT_FALSE(cloud.isOnline(name));
    }
    EXPECT_TRUE(runtime.logged("ARCL: INFO: login1 successed:"));
    EXPECT_FALSE(runtime.logged("secret-"));
}

TEST_F(Access, NamesItsSessionByTheMode) {
    const std::pair<uint32_t, std::string> modes[] = {
        {ARC_SESS_ID_UNIFIED | ARC_SESS_ID_DEVICE, "<UnifiedSession>"},
        {ARC_SESS_ID_DEVICE, "<" + Arc_CfgGetDeviceId() + ">"},
        {0, "<>"},
    };
    for (const auto& [mode, sessionId] : modes) {
        Arc_CfgSetSessIdMode(mode);
        signIn("ann");
        EXPECT_EQ(Arc_AcRetainClient()->getSessionId(), sessionId.c_str());
        Arc_AcSignOut();
        EXPECT_EQ(nextChange(), idle());
    }
}

TEST_F(Access, TellsWhyASignInFailed) {
    beginSignIn("nobody");
    EXPECT_EQ(nextChange(), idle(ARC_REASON_ACCOUNT));
    cloud.createAccount("cy", "another password");
    beginSignIn("cy");
    EXPECT_EQ(nextChange(), idle(ARC_REASON_ACCOUNT));

    const std::pair<const char*, ARC_AC_REASON> refusals[] = {
        {"domain-error", ARC_REASON_DOMAIN},
        {"server-busy", ARC_REASON_SERVER_BUSY},
        {"out of order", ARC_REASON_NETWORK},
    };
    for (const auto& [text, reason] : refusals) {
        cloud.misbehave("login1", CloudFault::refuse(text));
        beginSignIn("ann");
        EXPECT_EQ(nextChange(), idle(reason)) << text;
        EXPECT_EQ(clientStatus(), Client::StatusIdle);
    }
    cloud.behave();
    signIn("ann");
}

TEST_F(Access, GivesWayToASecondDeviceAndTakesOverOnlyByForce) {
    signIn("ann");
    const auto other = otherDevice("ann");
    EXPECT_EQ(nextChange(), idle(ARC_REASON_DISCONNECTED));

    beginSignIn("ann");
    EXPECT_EQ(nextChange(), idle(ARC_REASON_DISCONNECTED));

    beginSignIn("ann", true);
    EXPECT_EQ(nextChange(), Conned);
    int reason = 0;
    EXPECT_TRUE(eventually([&] { return other->getStatus(reason) == Client::StatusDisconnected; }));
}

TEST_F(Access, OutlastsALostRouter) {
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    signIn("ann");
    cloud.stopRouter();
    const auto passTime = [&] { clock.advance(100ms); };
    EXPECT_EQ(nextChange(passTime), Reconning);
    EXPECT_TRUE(eventually([&] { return runtime.logged("AcStateChanged wait for recovery."); }, passTime));

    cloud.startRouter();
    const auto passTheWait = [&] {
        if (const int status = clientStatus(); status == Client::StatusIdle || status == Client::StatusFailed)
            clock.advance(1s);
    };
    EXPECT_EQ(nextChange(passTheWait), Conned);
    EXPECT_TRUE(cloud.isOnline("ann"));
}

TEST_F(Access, GivesUpAFirstSignInThatNoRouterAnswers) {
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    Arc_AcOpen();
    ASSERT_TRUE(nextProvision());
    cloud.stopRouter();
    beginSignIn("ann");
    EXPECT_EQ(nextChange([&] { clock.advance(100ms); }), idle(ARC_REASON_NETWORK));
}

TEST_F(Access, FollowsTheNetwork) {
    signIn("ann");
    Arc_AcNetChanged(true);
    EXPECT_EQ(nextChange(), Reconning);
    EXPECT_EQ(nextChange(), Conned);

    Arc_AcNetChanged(false);
    EXPECT_EQ(nextChange(), Reconning);
    Arc_AcNetChanged(false);
    Arc_AcNetChanged(true);
    EXPECT_EQ(nextChange(), Conned);
    EXPECT_EQ(cloud.calls("login1"), 1);
}

TEST_F(Access, StopsReconnectingOnlyWhenRefused) {
    const std::pair<const char*, ARC_AC_REASON> refusals[] = {
        {"pwd-error", ARC_REASON_ACCOUNT},
        {"domain-error", ARC_REASON_DOMAIN},
        {"another-device-logined", ARC_REASON_DISCONNECTED},
        {"out of order", ARC_REASON_NONE},
    };
    for (const auto& [text, reason] : refusals) {
        SCOPED_TRACE(text);
        cloud.behave();
        signIn("ann");
        cloud.expireTokens();
        cloud.misbehave("login1", CloudFault::refuse(text));
        Arc_AcNetChanged(true);
        EXPECT_EQ(nextChange(), Reconning);
        if (reason != ARC_REASON_NONE) {
            EXPECT_EQ(nextChange(), idle(reason));
        }
    }
    EXPECT_TRUE(eventually([&] { return runtime.logged("AcStateChanged wait for recovery."); }));
    cloud.behave();
    EXPECT_EQ(Arc_AcRefresh(), ZOS_OK);
    EXPECT_EQ(nextChange(), Conned);
}

TEST_F(Access, EndsIdleHoweverASignOutGoes) {
    cloud.misbehave("login1", CloudFault::hold().once());
    beginSignIn("ann");
    ASSERT_TRUE(eventually([&] { return cloud.calls("login1") == 1; }));
    EXPECT_EQ(Arc_AcSignOut(), ZOS_FAILED);
    cloud.release();

    signIn("bob");
    EXPECT_EQ(Arc_AcGetUid(), bobId);
    cloud.misbehave("logout", CloudFault::refuse("not now"));
    EXPECT_EQ(Arc_AcSignOut(), ZOS_OK);
    EXPECT_EQ(nextChange(), idle());
    EXPECT_TRUE(runtime.logged("AcStateChanged logout failed."));
}

TEST_F(Access, HearsOfARefusedSignOutRightAfterAFailedLogin) {
    signIn("ann");
    cloud.expireTokens();
    cloud.misbehave("login1", CloudFault::refuse("out of order"));
    Arc_AcNetChanged(true);
    EXPECT_EQ(nextChange(), Reconning);
    EXPECT_TRUE(eventually([&] { return runtime.logged("AcStateChanged wait for recovery."); }));
    EXPECT_EQ(Arc_AcSignOut(), ZOS_OK);
    EXPECT_EQ(nextChange(), idle());
}

TEST_F(Access, AStatusThatWaitedIsNotTakenForTheNextSignIns) {
    signIn("ann");
    std::promise<void> resume;
    ASSERT_EQ(Zos_ModPerform(ZOS_TASK_FIRST_MODULE, [held = resume.get_future().share()] { held.wait(); }), ZOS_OK);

    Arc_AcSignOut();
    EXPECT_TRUE(eventually([&] { return clientStatus() == Client::StatusLoggedOut; }));
    Arc_AcRefresh(); // has "logged out" queued
    EXPECT_EQ(Arc_AcSignOut(), ZOS_FAILED);
    beginSignIn("bob");
    resume.set_value();
    EXPECT_EQ(nextChange(), Conned);
}

TEST_F(Access, ClosesAndOpensAgain) {
    signIn("ann");
    auto old = Arc_AcRetainClient();
    Arc_AcClose();
    Arc_AcClose();
    EXPECT_EQ(nextChange(), idle(ARC_REASON_CLOSED));
    EXPECT_FALSE(old->getApplication());

    signIn("ann");
    EXPECT_NE(Arc_AcRetainClient(), old);
    Arc_AcReleaseClient(std::move(old));
    Arc_TaskStop();
    EXPECT_EQ(nextChange(), idle(ARC_REASON_CLOSED));
}

TEST_F(Access, TellsHowProvisioningWent) {
    Arc_AcOpen();
    EXPECT_EQ(nextProvision(), (ARC_AC_PROVISION{true, ARC_REASON_NONE}));
    EXPECT_EQ(Arc_AcGetConfig("Arc.Realm"), peers::Cloud::Domain);
    EXPECT_EQ(Arc_AcGetConfig("Greeting"), "hello");
    EXPECT_EQ(Arc_AcGetConfig("Farewell"), std::nullopt);

    for (const auto& [text, reason] : {std::pair("appkey-error", ARC_REASON_APP_KEY), {"what?", ARC_REASON_OTHER}}) {
        cloud.misbehave("getConfigs", CloudFault::refuse(text));
        EXPECT_EQ(Arc_AcProvision(), ZOS_OK);
        EXPECT_EQ(nextProvision(), (ARC_AC_PROVISION{false, reason}));
    }
}

TEST_F(Access, TellsOfAnUnreachableEntryEveryFifthTime) {
    const auto listener = Common::makeHandle<rtc::arc::ArcClientListener>(std::weak_ptr<rtc::arc::AccessSession>());
    for (const int failures : {4, 4, 10}) {
        for (int i = 0; i < failures; ++i)
            listener->onGetConfigsResult(false, Client::ReasonNetwork);
        listener->onGetConfigsResult(true, Client::ReasonNone);
    }
    for (const bool succeeded : {true, true, false, false, true})
        EXPECT_EQ(nextProvision(), (ARC_AC_PROVISION{succeeded, succeeded ? ARC_REASON_NONE : ARC_REASON_NETWORK}));
}

TEST_F(Access, PublishesProperties) {
    Arc_AcOpen();
    const std::string push = R"({"Notify.APNS.Token": "a-push-token", "Notify.Badge": 3})";
    EXPECT_EQ(Arc_AcSetPushParm(push), ZOS_FAILED);
    EXPECT_EQ(Arc_AcSetDevInfo(rtc::Json::object()), ZOS_FAILED);
    EXPECT_EQ(Arc_AcSetDevInfo(rtc::Json::object({{"DeviceInfo.model", "M1"}})), ZOS_OK);
    signIn("ann");
    EXPECT_EQ(Arc_AcSetPushParm("{"), ZOS_FAILED);
    EXPECT_EQ(Arc_AcSetPushParm(push), ZOS_OK);
    EXPECT_EQ(Arc_AcSetPublicParm("Notify.Other.Token", "another-push-token"), ZOS_OK);

    const auto published = testing::IsSupersetOf(Common::StrStrMap{
        {"DeviceInfo.model", "M1"},
        {"DeviceInfo.device_id", Arc_CfgGetDeviceId()},
        {"Notify.APNS.Token", "a-push-token"},
        {"Notify.Badge", "3"},
        {"Notify.Other.Token", "another-push-token"},
    });
    EXPECT_TRUE(eventually([&] { return testing::Value(cloud.clientProperties("ann"), published); }));
    EXPECT_FALSE(runtime.logged("push-token"));
}

TEST_F(Access, AcknowledgesEveryNotificationButAnInvitation) {
    signIn("ann");
    const Client::ClientAgent device = cloud.clientAgent("ann");
    const long long position = cloud.requestPosition("ann");
    const auto acknowledged = std::make_shared<std::atomic<bool>>();
    device.moreRequest_begin(Common::makeAsync([=](int, const auto&) { *acknowledged = true; }), position,
                             {{"Notify.Command", "Invite"}});
    ASSERT_TRUE(eventually([&] { return runtime.logged("ARC: INFO: onNotification_begin."); }));
    EXPECT_TRUE(device.moreRequest(position + 1, {{"Notify.Command", "Message"}}));
    EXPECT_FALSE(*acknowledged);

    Arc_AcRetainClient()->onNotification_end(position);
    EXPECT_TRUE(eventually([&] { return acknowledged->load(); }));
}

TEST_F(Access, NapsInTheBackground) {
    signIn("ann");
    EXPECT_EQ(Arc_AcWakeup(false), ZOS_OK);
    EXPECT_TRUE(runtime.logged("setClientBackground:1"));
    EXPECT_FALSE(runtime.logged("setClientBackground:0"));
    EXPECT_EQ(Arc_AcWakeup(true), ZOS_OK);
    EXPECT_TRUE(runtime.logged("setClientBackground:0"));
}

TEST_F(Access, SignsInOverTcpAlone) {
    Arc_AcOpen();
    EXPECT_EQ(Arc_AcSetTcpMode(true), ZOS_OK);
    Common::String loss;
    EXPECT_TRUE(Arc_AcRetainClient()->getApplication()->getAppConfig("NetEmulator.Udp.SendLoss", loss));
    EXPECT_EQ(loss, "1000");
    signIn("ann");
}
