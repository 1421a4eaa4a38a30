#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/external/src/User/User.h"
#include "tests/rtc/external/Client/core/Fixture.h"

namespace Client::test {
namespace {

using Login = ClientTest;

constexpr const char* ByPassword = "login1Step1 begin";
constexpr const char* ByToken = "login2Step1 begin";

CloudFault loginReply(const String& token, const String& router) {
    return CloudFault::answer(
        [=](const Call& call) { AccessRouter::AccessRouterServer::login1_end(call, true, "7", token, router, 0); });
}

bool canCall(const rtc::User::UserAgent& user) {
    StrStrMap properties;
    return user.getUserPropsPrefix("", properties);
}

TEST_F(Login, TakesTwoStepsAndGivesEveryAgentRouterAndToken) {
    const Device device(cloud);
    const rtc::User::UserAgent early = device->createAgent("#User");
    device->setClientPropertys({{"ClientId", "phone"}, {"Notify.APNS.Token", "push-secret"}});
    cloud.misbehave("login1", CloudFault::hold());
    signIn(device);
    ASSERT_TRUE(device.heard->gets("status 1"));
    ASSERT_TRUE(eventually([&] { return cloud.release() > 0; }));
    ASSERT_TRUE(device.heard->gets("status 2"));

    EXPECT_THAT(device.heard->lines("status"), ElementsAre("status 1:0", "status 2:0"));
    EXPECT_EQ(device->getAccountId(), String("[ann@") + Cloud::Domain + "]");
    EXPECT_EQ(device->getSessionId(), "<UnifiedSession>");
    EXPECT_EQ(device->getUserId(), annsId);
    EXPECT_EQ(
        cloud.clientProperties("ann"),
        (StrStrMap{{"__domain", "100"}, {"__app", "1"}, {"__client", "phone"}, {"Notify.APNS.Token", "push-secret"}}));
    EXPECT_TRUE(canCall(early));
    EXPECT_TRUE(canCall(device->createAgent("#User")));
    EXPECT_FALSE(device->createAgent("#User:no such endpoint"));
    EXPECT_TRUE(device.heard->gets("socket opened"));
    EXPECT_THAT(log->lines(), testing::Each(testing::Not(testing::HasSubstr("secret"))));
}

TEST_F(Login, GivesEachFailureItsReasonAndItsWait) {
    const struct {
        const char* account;
        const char* password;
        std::optional<CloudFault> fault;
        const char* state;
        std::chrono::milliseconds wait;
    } cases[] = {
        {"ann", "wrong", {}, "5:4", 10min},
        {"nobody", "secret", {}, "5:4", 10min},
        {"[ann@elsewhere]", "secret", {}, "5:3", 10min},
        {"ann", "secret", CloudFault::refuse("another-device-logined:tablet"), "5:5", 10min},
        {"ann", "secret", CloudFault::refuse("disk full"), "5:1", 1s},
        {"ann", "secret", loginReply("", "AccessRouter:tcp -h 127.0.0.1 -p 1"), "5:1", 1s},
    };
    const Device device(cloud);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.account << " " << c.state);
        cloud.behave();
        if (c.fault)
            cloud.misbehave("login1", *c.fault);
        device->startConnect(c.account, "<>", c.password);
        ASSERT_TRUE(device.reaches(c.state));
        if (c.wait == 10min) {
            EXPECT_FALSE(device->refresh());
        }
        expectAfter(device, c.wait, ByPassword);
        ASSERT_TRUE(device.reaches(c.state));
    }
}

TEST_F(Login, ComesBackToABusyServerWithinFiveMinutes) {
    cloud.misbehave("login1", CloudFault::refuse("server-busy").once());
    const Device device(cloud);
    signIn(device);
    ASSERT_TRUE(device.reaches("5:7"));
    EXPECT_FALSE(device->refresh());
    pass(device, 5min);
    EXPECT_TRUE(device.reaches(Connected));
}

TEST_F(Login, ReportsEveryOutcomeOfANewStartEvenIfLikeTheLast) {
    const Device device(cloud);
    for (int attempt = 1; attempt <= 5; ++attempt) {
        signIn(device, "wrong");
        ASSERT_TRUE(device.heard->gets("status 5:4", attempt));
    }
}

struct ThreeRouters : ClientTest {
    ThreeRouters() : ClientTest(3) {}
};

TEST_F(ThreeRouters, AreTriedInTurnUnlessOneRefuses) {
    cloud.misbehave("allocRandom", unreachable());
    const Device device(cloud);
    signIn(device);
    ASSERT_TRUE(device.reaches("5:1"));
    const auto tried = log->lines(ByPassword);
    EXPECT_EQ(std::set(tried.begin(), tried.end()).size(), 3u);

    cloud.misbehave("allocRandom", CloudFault::refuse("not today"));
    for (const auto wait : {3s, 6s, 12s}) {
        expectAfter(device, wait, ByPassword);
        ASSERT_TRUE(device.reaches("5:1"));
    }

    cloud.behave();
    cloud.stopRouter(0);
    cloud.stopRouter(1);
    ASSERT_TRUE(runUntil(device, Connected));
    EXPECT_EQ(log->lines(ByPassword).back(), tried.back());
}

TEST_F(Login, IsRenewedByTokenAfterALostConnection) {
    const Device device(cloud);
    connect(device);
    cloud.dropConnections();
    ASSERT_TRUE(device.reaches(Idle));
    pass(device, 499ms);
    EXPECT_EQ(device.state(), Idle);
    pass(device, 6001ms);
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_EQ(cloud.calls("login1"), 1);
    EXPECT_TRUE(canCall(device->createAgent("#User")));
}

TEST_F(Login, FallsBackOnThePasswordWhenTheTokenWillNotDo) {
    const Device device(cloud);
    device->setClientProperty("ForceFlag", "1");
    const rtc::User::UserAgent user = device->createAgent("#User");
    connect(device);
    EXPECT_EQ(cloud.clientProperties("ann")["ForceFlag"], "1");

    const auto expectRenewal = [&](int byToken, int byPassword) {
        device->setNetworkChanged();
        ASSERT_TRUE(device.reaches(Connected));
        EXPECT_EQ(log->count(ByToken), byToken);
        EXPECT_EQ(log->count(ByPassword), byPassword);
    };
    cloud.expireTokens();
    expectRenewal(1, 2);
    EXPECT_EQ(cloud.clientProperties("ann")["ForceFlag"], "0");
    EXPECT_TRUE(canCall(user));

    cloud.misbehave("login2", unreachable().once());
    expectRenewal(2, 3);

    // Changed properties, which this keeps from being published first, even across an attempt that fails.
    cloud.misbehave("setProps", CloudFault::refuse("later"));
    device->setClientProperty("Public.Mood", "fine");
    ASSERT_TRUE(log->gets("setProps failed"));
    cloud.misbehave("login1", unreachable().once());
    device->setNetworkChanged();
    ASSERT_TRUE(device.reaches("5:1"));
    expectRenewal(2, 5);
    EXPECT_EQ(cloud.clientProperties("ann")["Public.Mood"], "fine");

    clock.advance(55min);
    expectRenewal(2, 6);
}

TEST_F(Login, IsRenewedForACallWhoseTokenTheCloudHasForgotten) {
    const Device device(cloud);
    const rtc::User::UserAgent user = device->createAgent("#User");
    connect(device);
    const auto expectRenewals = [&](int byToken, int byPassword) {
        EXPECT_EQ(log->count(ByToken), byToken);
        EXPECT_EQ(log->count(ByPassword), byPassword);
    };
    cloud.expireTokens();
    EXPECT_TRUE(canCall(user));
    expectRenewals(1, 2);
    cloud.expireTokens();
    cloud.dropConnections();
    ASSERT_TRUE(device.reaches(Idle));
    EXPECT_TRUE(canCall(user));
    expectRenewals(2, 3);

    clock.advance(1min);
    cloud.misbehave("getUserPropsPrefix", CloudFault::refuse("token-error"));
    for (int call = 0; call < 3; ++call)
        EXPECT_FALSE(canCall(user));
    expectRenewals(3, 3);
}

TEST_F(Login, CarriesNoOldTokenOverTheConnectionThatThereIs) {
    const Device device(cloud);
    connect(device);
    // A changed property makes it one by password.
    cloud.misbehave("setProps", CloudFault::refuse("later"));
    device->setClientProperty("Public.Mood", "fine");
    ASSERT_TRUE(log->gets("setProps failed"));
    cloud.misbehave("allocRandom", CloudFault::answer([log = log](const Call& call) {
                        String token;
                        call->getParams()->getParam("token", token);
                        log->add("sent token:" + token);
                        call->throwException(Exception("not today"));
                    }));
    cloud.expireTokens();
    rtc::User::UserAgent(device->createAgent("#User")).setUserProps_begin(nullptr, {});
    ASSERT_TRUE(log->gets("sent token"));
    EXPECT_EQ(log->lines("sent token").front(), "sent token:");
}

TEST_F(Login, IsNotAwaitedForLongByACallWhoseTokenTheCloudHasForgotten) {
    const std::function<void(const Device&)> endings[] = {
        [&](const Device& device) { pass(device, 1ms); },
        [](const Device& device) { device->stopConnect(); },
    };
    for (const auto& end : endings) {
        cloud.behave();
        const Device device(cloud);
        const rtc::User::UserAgent user = device->createAgent("#User");
        connect(device);
        const int logins = cloud.calls("login1");
        cloud.misbehave("login1", CloudFault::hold());
        cloud.expireTokens();
        const auto answers = std::make_shared<Journal>();
        user.setUserProps_begin(makeAsync([answers](int result, const Handle<IputStream>& reply) {
                                    rtc::User::UserAgent::setUserProps_end(result, reply);
                                    answers->add(getLastReason());
                                }),
                                {});
        ASSERT_TRUE(eventually([&] { return cloud.calls("login1") > logins; }));
        pass(device, 11'999ms);
        EXPECT_EQ(answers->count(""), 0);
        end(device);
        EXPECT_TRUE(answers->gets("token-error"));
    }
}

TEST_F(Login, OutlastsARouterThatGoesAndComesBack) {
    const Device device(cloud);
    connect(device);
    cloud.stopRouter();
    ASSERT_TRUE(runUntil(device, "5:1"));
    EXPECT_FALSE(cloud.isOnline("ann"));
    cloud.startRouter();
    ASSERT_TRUE(runUntil(device, Connected));
    EXPECT_TRUE(cloud.isOnline("ann"));
}

TEST_F(Login, IsTriedAgainAtOnceWhenAnAgentHasWorkOrMediaGetsThrough) {
    const Device device(cloud);
    const std::function<void()> causes[] = {
        [&] { rtc::User::UserAgent(device->createAgent("#User")).setUserProps_begin(nullptr, {}); },
        [&] { device->checkLogin(); },
    };
    for (const auto& cause : causes) {
        cloud.misbehave("allocRandom", unreachable().once());
        signIn(device);
        ASSERT_TRUE(device.reaches("5:1"));
        cause();
        EXPECT_TRUE(device.reaches(Connected));
    }
}

TEST_F(Login, NeedsThePasswordAgainAfterASessionRouterThatIsNoObjectId) {
    const Device device(cloud);
    connect(device);
    device->mediaIncRef();
    cloud.misbehave("login2", unreachable().once());
    cloud.misbehave("login1", loginReply("token", "AccessRouter:no such endpoint").once());
    device->setNetworkChanged();
    ASSERT_TRUE(device.reaches("5:1"));
    pass(device, 1s);
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_EQ(log->count(ByToken), 1);
    EXPECT_TRUE(canCall(device->createAgent("#User")));
}

TEST_F(Login, IgnoresASuccessThatComesAfterItWasGivenUp) {
    const Device device(cloud);
    cloud.misbehave("login1", CloudFault::hold());
    const std::pair<std::function<void()>, const char*> endings[] = {
        {[&] { device->stopConnect(); }, Idle},
        {[&] { ClientAgent(cloud.clientAgent("ann")).disconnect_begin(nullptr, "tablet"); }, "3:0"},
    };
    int logins = 0;
    for (const auto& [giveUp, state] : endings) {
        signIn(device);
        ++logins;
        ASSERT_TRUE(eventually([&] { return cloud.calls("login1") == logins; }));
        giveUp();
        ASSERT_TRUE(device.reaches(state));
        EXPECT_EQ(cloud.release(), 1);
        ASSERT_TRUE(eventually([&] { return log->count("Agent call finished,cmd[login1") == logins; },
                               [&] { clock.advance(20ms); }));
        device.tick();
        EXPECT_EQ(device.state(), state);
        EXPECT_EQ(device->getUserId(), "");
    }
}

TEST_F(Login, TakesSlowAndDoubledAnswersInItsStride) {
    cloud.misbehave("allocRandom", CloudFault::delay(5s));
    cloud.misbehave("login1", CloudFault::twice());
    const Device device(cloud);
    signIn(device);
    ASSERT_TRUE(eventually([&] { return cloud.calls("allocRandom") == 1; }));
    EXPECT_EQ(device.state(), Connecting);
    pass(device, 5s);
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_TRUE(canCall(device->createAgent("#User")));
    EXPECT_EQ(log->count("login1 successed"), 1);
}

TEST_F(Login, GoesToASecondDeviceOnlyByForce) {
    const Device phone(cloud), tablet(cloud);
    phone->setClientProperty("ClientId", "phone");
    connect(phone);
    EXPECT_TRUE(ClientAgent(cloud.clientAgent("ann")).disconnect("phone"));
    tablet->setClientProperty("ForceFlag", "0");
    signIn(tablet);
    ASSERT_TRUE(tablet.reaches("5:5"));
    EXPECT_EQ(phone.state(), Connected);

    tablet->setClientProperty("ForceFlag", "1");
    connect(tablet);
    ASSERT_TRUE(phone.heard->gets("status 3:0"));
    EXPECT_EQ(phone->getUserId(), "");
    phone->setNetworkChanged();
    EXPECT_EQ(phone.state(), "3:0");

    tablet->stopConnect();
    expectAfter(phone, 10min, ByPassword);
}

TEST_F(Login, EndsWithALogoutUntilTheNextStart) {
    const Device device(cloud);
    EXPECT_FALSE(device->logout());
    EXPECT_EQ(device.state(), "5:6");

    connect(device);
    cloud.misbehave("logout", CloudFault::refuse("stay").once());
    EXPECT_TRUE(device->logout());
    ASSERT_TRUE(device.reaches("5:6"));
    // Whoever waits for the outcome may not have heard of it yet.
    device->setNetworkChanged();
    EXPECT_EQ(device.state(), "5:6");
    EXPECT_TRUE(device->logout());
    ASSERT_TRUE(device.heard->gets("status 4:0"));
    EXPECT_EQ(cloud.requestPosition("ann"), 0);
    pass(device, 11min);
    EXPECT_EQ(device.state(), "4:0");

    const String bobsId = cloud.createAccount("bob", "word");
    device->startConnect("bob", "<>", "word");
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_EQ(device->getUserId(), bobsId);
}

TEST_F(Login, IsTriedEveryThreeMinutesInTheBackgroundAndByPasswordEveryThirdTime) {
    const Device device(cloud);
    connect(device);
    device->setClientBackground(true);
    cloud.misbehave("login2", unreachable());
    device->setNetworkChanged();
    for (int attempt = 1; attempt <= 2; ++attempt) {
        ASSERT_TRUE(device.reaches("5:1"));
        EXPECT_EQ(log->count(ByPassword), 1);
        expectAfter(device, 3min, ByToken);
    }
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_EQ(log->count(ByPassword), 2);
}

} // namespace
} // namespace Client::test
