#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/mtc/support/RunningStack.h"
#include "tests/support/OwnNetwork.h"
#include "tests/support/Program.h"

using namespace std::chrono_literals;
using namespace testing;
using peers::CloudFault, rtc::Json;

namespace {

using Login = support::RunningStack;

int64_t statusOf(const Json& info) {
    return info[MtcCliStatusCodeKey].asInt();
}

TEST_F(Login, CreatesTheAccountAndTellsTheCloudOfTheDevice) {
    EXPECT_EQ(Mtc_Logout(), ZOS_FAILED);
    ASSERT_EQ(startLogin("ann"), ZOS_OK);
    EXPECT_EQ(startLogin("bob"), ZOS_FAILED);
    EXPECT_TRUE(await(MtcLoginOkNotification).userInfo.isNull());

    EXPECT_EQ(Mtc_UeGetAccountId(), uriOf("ann"));
    EXPECT_EQ(Mtc_UserFormUri(MTC_USER_ID_USERNAME, "bob"), uriOf("bob"));
    EXPECT_EQ(cloud.clientProperties("ann")["DeviceInfo.client_version"], "1992651(160513)");
    EXPECT_EQ(await(MtcUeSetPropertyOkNotification).userInfo[MtcUePropertyNameKey], "Public.LoginInfo");
    EXPECT_EQ(Json::parse(cloud.userProperties("ann")["Public.LoginInfo"].view()).value()["AppVer"], "1.2");

    ASSERT_EQ(Mtc_Logout(), ZOS_OK);
    EXPECT_EQ(Mtc_Logout(), ZOS_FAILED);
    EXPECT_EQ(statusOf(await(MtcDidLogoutNotification).userInfo), MTC_CLI_LOGGED_OUT);
    EXPECT_FALSE(cloud.isOnline("ann"));

    logIn("bob");
    EXPECT_EQ(Mtc_UeGetAccountId(), uriOf("bob"));
    logOut();
    logIn("ann");
    EXPECT_EQ(cloud.calls("createUser"), 2);
}

TEST_F(Login, EveryFailureIsToldAndLeavesTheWayFree) {
    cloud.createAccount("ann", Password);
    const std::string server = cloud.serverAddress().str();
    const struct {
        std::string user;
        MtcLoginParameters parameters;
        int status;
    } cases[] = {
        {"ann", {server, "wrong"}, MTC_CLI_ERR_ACCOUNT},
        {"ann", {server, std::string(200, 'x')}, MTC_CLI_ERR_GIVEN_UP},
        {"ann", {"nonsense", Password}, MTC_CLI_ERR_GIVEN_UP},
        {"../escape", {server, Password}, MTC_CLI_ERR_GIVEN_UP},
        {"upload", {server, Password}, MTC_CLI_ERR_GIVEN_UP},
        {"..", {server, Password}, MTC_CLI_ERR_GIVEN_UP},
    };
    for (const auto& [user, parameters, status] : cases) {
        ASSERT_EQ(Mtc_Login(user, parameters), ZOS_OK);
        EXPECT_EQ(statusOf(awaitLoginFailure()), status) << user << " " << parameters.server;
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "mtc/escape"));

    Mtc_CliSetAppKey("another app");
    startLogin("ann");
    EXPECT_EQ(statusOf(awaitLoginFailure()), MTC_CLI_ERR_APP_KEY);

    Mtc_CliSetAppKey(peers::Cloud::AppKey);
    logIn("ann");
    EXPECT_EQ(untaken(MtcLoginDidFailNotification), 0);
}

TEST_F(Login, FailsWhenTheCloudSaysNothing) {
    cloud.misbehave("getConfigs", CloudFault::hold());
    startLogin("ann");
    EXPECT_EQ(statusOf(awaitTimeout(MtcLoginDidFailNotification).userInfo), MTC_CLI_ERR_NETWORK);
}

TEST_F(Login, ANewNetworkRepeatsAFailedAttempt) {
    cloud.createAccount("ann", Password);
    for (const bool changesDuringAttempt : {false, true}) {
        cloud.misbehave("login1", CloudFault::refuse("server-busy").once());
        startLogin("ann");
        if (!changesDuringAttempt) {
            ASSERT_TRUE(runUntil([] { return Mtc_GetLoginState() == MtcLoginState::Waiting; }));
        }
        Mtc_OnReachabilityChanged(RNE_REACHABLE);
        await(MtcLoginOkNotification);

        clock.advance(6s);
        EXPECT_EQ(untaken(MtcLoginDidFailNotification), 0);
        logOut();
    }
}

TEST_F(Login, ThatTakesNothingOverIsNotRepeatedWhileAnotherDeviceIsLoggedIn) {
    cloud.createAccount("ann", Password);
    cloud.misbehave("login1", CloudFault::refuse("another-device-logined"));
    Mtc_Login("ann", {cloud.serverAddress().str(), Password, /*takesOver=*/false});
    ASSERT_TRUE(runUntil([] { return Mtc_GetLoginState() != MtcLoginState::LoggingIn; }));
    Mtc_OnReachabilityChanged(RNE_REACHABLE);
    EXPECT_EQ(statusOf(await(MtcLoginDidFailNotification).userInfo), MTC_CLI_ERR_DISCONNECTED);
    EXPECT_EQ(cloud.calls("login1"), 1);
}

struct OnlineNetwork : support::OwnNetwork {
    OnlineNetwork() {
        if (exists())
            support::outputOf("ip address add 198.51.100.1/24 dev eth0");
    }
};

class MovingLogin : public OnlineNetwork, public Login {};

TEST_F(MovingLogin, ANewRouteToTheCloudIsAChangeOfNetwork) {
    if (!exists())
        GTEST_SKIP() << "this process may not have a network namespace";
    logIn("ann");
    EXPECT_THAT(logs(), Not(HasSubstr("setNetworkChanged")));
    changeRoute();
    EXPECT_TRUE(runUntil([&] { return logs().find("setNetworkChanged") != std::string::npos; }));
}

TEST_F(Login, LogoutEndsAnAttemptAtAnyStageAndTheNextUserFollows) {
    for (const char* stage : {"getConfigs", "getRegisterInfo", "createUser", "login1"}) {
        SCOPED_TRACE(stage);
        const int before = cloud.calls(stage);
        cloud.misbehave(stage, CloudFault::hold());
        startLogin(stage);
        ASSERT_TRUE(runUntil([&] { return cloud.calls(stage) > before; }));
        ASSERT_EQ(Mtc_Logout(), ZOS_OK);
        cloud.behave();
        cloud.release();
        await(MtcDidLogoutNotification);
        EXPECT_FALSE(cloud.isOnline(stage));
        // A sign-in that was on its way succeeds before it is undone.
        if (untaken(MtcLoginOkNotification))
            await(MtcLoginOkNotification);

        logIn("bob");
        EXPECT_EQ(Mtc_UeGetAccountId(), uriOf("bob"));
        logOut();
    }
    EXPECT_EQ(untaken(MtcDidLogoutNotification) + untaken(MtcLoginDidFailNotification), 0);
}

TEST_F(Login, LogoutDuringTheWaitAfterAFailureIsTheOnlyAnswer) {
    cloud.createAccount("ann", "another");
    startLogin("ann");
    ASSERT_TRUE(runUntil([] { return Mtc_GetLoginState() == MtcLoginState::Waiting; }));
    logOut();
    clock.advance(6s);
    EXPECT_EQ(untaken(MtcLoginDidFailNotification), 0);
}

TEST_F(Login, LogoutEndsAlsoWhenTheCloudIsOutOfReach) {
    logIn("ann");
    cloud.stopRouter();
    ASSERT_EQ(Mtc_Logout(), ZOS_OK);
    awaitTimeout(MtcDidLogoutNotification);
    EXPECT_EQ(Mtc_GetLoginState(), MtcLoginState::Idle);
}

TEST_F(Login, AnIdentityThatGoesToAnotherAccountIsForgotten) {
    logIn("ann");
    Mtc_UeDbSetId(MTC_USER_ID_PHONE, "+8613800000001");
    cloud.pushMessage("ann", "User.RelationPreempt", {{"RelationType", "uid"}, {"RelationId", "1_2"}});
    cloud.pushMessage("ann", "User.RelationPreempt", {{"RelationType", "phone"}, {"RelationId", "+8613800000001"}});
    EXPECT_EQ(await(MtcUeRelationshipReleasedNotification).userInfo[MtcUeIdTypeKey], "phone");
    EXPECT_EQ(Mtc_UeDbGetId(MTC_USER_ID_PHONE), std::nullopt);
}

TEST_F(Login, WhatCameForTheUserMeanwhileIsToldOnce) {
    cloud.createAccount("ann", Password);
    std::optional<std::string> position;
    for (const std::string number : {"1", "2", "3"}) {
        cloud.storeMessage("ann", "User.RelationPreempt", {{"RelationType", "phone"}, {"RelationId", number}});
        logIn("ann");
        EXPECT_EQ(await(MtcUeRelationshipReleasedNotification).userInfo[MtcUeIdKey], number);
        // A stack that stops before it has stored the position tells the message again.
        ASSERT_TRUE(runUntil([&] { return Mtc_DbGetValue(MTC_DB_NEXT_MESSAGE) != position; }));
        position = Mtc_DbGetValue(MTC_DB_NEXT_MESSAGE);
        restart();
    }
    Mtc_Login("ann", {"sudp:127.0.0.1:1", Password});
    EXPECT_EQ(Mtc_DbGetValue(MTC_DB_NEXT_MESSAGE), std::nullopt);
}

TEST_F(Login, TheManagerLogsTheLastUserInAgainAndSendsThePushSettings) {
    struct Delegate : MtcLoginDelegate {
        void loginOk() override { heard += "ok "; }
        void didLogout() override { heard += "out "; }
        std::string heard;
    };
    const auto delegate = std::make_shared<Delegate>();
    MtcLoginManager::Init();
    MtcLoginManager::Set(delegate);
    EXPECT_TRUE(MtcPushManager::SetPayloadForCall("ring", 30));
    MtcPushManager::RegisterDeviceToken(rtc::Bytes{0x0A, 0xBC});

    ASSERT_EQ(MtcLoginManager::Login("ann", Password, cloud.serverAddress().str()), ZOS_OK);
    await(MtcLoginOkNotification);
    ASSERT_TRUE(runUntil([&] { return cloud.clientProperties("ann")["Notify.APNS.Invite.Expiration"] == "30"; }));
    EXPECT_EQ(cloud.clientProperties("ann")["Notify.APNS.Token"], "0ABC");

    restart();
    EXPECT_EQ(MtcLoginManager::Login(std::nullopt, ""), ZOS_FAILED);
    MtcLoginManager::EnableAutoLogin(true);
    ASSERT_EQ(MtcLoginManager::Login(std::nullopt, ""), ZOS_OK);
    await(MtcLoginOkNotification);
    logOut();
    EXPECT_EQ(MtcLoginManager::Login(std::nullopt, ""), ZOS_FAILED);
    EXPECT_EQ(delegate->heard, "ok ok out ");
}

struct ProvisionedServices : support::RunningStack {
    ProvisionedServices()
        : RunningStack({.configs = {{"StatisticsService", "HTTP://stats.example:81/calls"},
                                    {"AchivedLogService", "https://logs.example"},
                                    {"MdmService", "ftp://devices.example"}}}) {}
};

TEST_F(ProvisionedServices, ReplaceTheDefaults) {
    logIn("ann");
    EXPECT_THAT(*Msp_GetService(MspService::Statistics), FieldsAre("stats.example", 81, "/calls"));
    EXPECT_THAT(*Msp_GetService(MspService::LogUpload), FieldsAre("logs.example", 443, "/um/xlogupload"));
    EXPECT_THAT(*Msp_GetService(MspService::DeviceParameters), FieldsAre("127.0.0.1", 9000, ""));
}

struct Authorisation : support::RunningStack {
    Authorisation() : RunningStack({.authorisesByCode = true}) {}

    std::string awaitCode(std::chrono::seconds validity = 1h) {
        const Json info = await(MtcUeAuthorizationRequireNotification).userInfo;
        return cloud.issueAuthCode(info[MtcUeUriKey].asString(), info[MtcUeAuthNonceKey].asString(), validity).str();
    }
};

TEST_F(Authorisation, ACodeLogsInOutlastsARestartAndIsRenewed) {
    Mtc_CliSetLogLevel(4);
    MtcLoginManager::Init();
    // That is about the user's own password. The host never sees the one that is given for a code.
    rtc::mtc::environment().host.savesPassword = false;
    startLogin("ann", "");
    const std::string code = awaitCode();
    const rtc::Stopwatch sinceCode;
    ASSERT_EQ(Mtc_UePromptAuthCode(code), ZOS_OK);
    await(MtcLoginOkNotification);
    EXPECT_THAT(logs(), AllOf(Not(HasSubstr(code)), Not(HasSubstr(*Mtc_DbGetValue(MTC_DB_PASSWORD))),
                              Not(HasSubstr("QxvTak8062913"))));

    // Most of the hour passes before this login: a session that skipped it would have to log in again, too late.
    const auto skipTo = [&](std::chrono::milliseconds age) {
        clock.advance(std::max(age - std::chrono::milliseconds(sinceCode.elapsed()), 0ms));
    };
    skipTo(1h - 30s);
    restart();
    logIn("ann");
    EXPECT_EQ(cloud.calls("requestAuth"), 1);

    skipTo(1h);
    await(MtcUeAuthorizationExpiredNotification);
    ASSERT_EQ(Mtc_UePromptAuthCode(awaitCode()), ZOS_OK);
    await(MtcUeAuthorizationRefreshOkNotification);
}

TEST_F(Authorisation, FailsForABadCodeForNoneAndForALogout) {
    startLogin("ann");
    awaitCode();
    EXPECT_EQ(Mtc_UePromptAuthCode("SUQ9YQpCZWdpbj0yMDAKRW5kPTEwMAo="), ZOS_FAILED); // ends before it begins
    EXPECT_EQ(statusOf(awaitLoginFailure()), MTC_CLI_ERR_AUTH_CODE);

    startLogin("ann");
    awaitCode();
    EXPECT_EQ(Mtc_UePromptAuthCode("aWQgPSBhbm4NYmVnaW49MQ1lbmQ9Mg=="), ZOS_OK); // "id = ann", but not the cloud's
    EXPECT_EQ(awaitLoginFailure()[MtcUeReasonKey].asInt(), MTC_UE_REASON_CODE_WRONG);

    startLogin("ann");
    awaitCode();
    clock.advance(60s);
    EXPECT_EQ(statusOf(awaitLoginFailure()), MTC_CLI_ERR_AUTH_CODE);

    startLogin("ann");
    awaitCode();
    logOut();
    EXPECT_EQ(untaken(MtcLoginDidFailNotification), 0);
}

} // namespace
