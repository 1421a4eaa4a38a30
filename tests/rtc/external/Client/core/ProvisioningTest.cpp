#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/User/User.h"
#include "tests/rtc/external/Client/core/Fixture.h"

namespace Client::test {
namespace {

using Provisioning = ClientTest;

TEST_F(Provisioning, BringsWhatIsNeededToCreateAnAccountAndSignIn) {
    const Device device(cloud);
    ASSERT_TRUE(device.heard->gets("provisioned 0"));
    EXPECT_EQ(device->getDomainName(), Cloud::Domain);
    EXPECT_EQ(device->getConfig("DomainName"), Cloud::Domain);
    EXPECT_EQ(device->getConfig("AuthMode"), "plain");
    EXPECT_EQ(device->getConfig("Missing"), "");

    const rtc::User::UserEntryAgent entry = device->getUserEntryAgent();
    entry->setParams(CallParams::create({{"domainname", device->getDomainName()}}));
    String privateId, name;
    ASSERT_TRUE(entry.createUser({{"username", "bob"}}, "word", true, {}, privateId, name));

    const String account = String("[username:bob@") + Cloud::Domain + "]";
    device->startConnect(account, "<phone>", "word");
    ASSERT_TRUE(device.reaches(Connected));
    EXPECT_EQ(device->getAccountId(), account);
    EXPECT_EQ(device->getUserId(), privateId);

    device->startGetConfigs();
    EXPECT_TRUE(device.heard->gets("provisioned 0", 2));
}

TEST_F(Provisioning, TriesASilentEntryEverMoreSlowlyAndAtOnceOnRefresh) {
    cloud.misbehave("getConfigs", unreachable());
    const Device device(cloud);
    int failures = 0;
    for (const auto wait : {1s, 2s, 4s}) {
        ASSERT_TRUE(device.heard->gets("unprovisioned 1", ++failures));
        expectAfter(device, wait, "getConfigs_begin");
    }
    ASSERT_TRUE(device.heard->gets("unprovisioned 1", ++failures));
    EXPECT_FALSE(device->getUserEntryAgent());

    cloud.behave();
    EXPECT_TRUE(device->refresh());
    ASSERT_TRUE(device.heard->gets("provisioned"));
    EXPECT_EQ(device.heard->count("unprovisioned"), failures);
    EXPECT_FALSE(device->refresh());
}

TEST_F(Provisioning, IsRepeatedUntilThereAreRouters) {
    cloud.misbehave("getConfigs", CloudFault::answer([](const Call& call) {
                                      AccessRouter::AccessEntryServer::getConfigs_end(call, true, Cloud::Domain, {},
                                                                                      {});
                                  }).once());
    const Device device(cloud);
    signIn(device);
    ASSERT_TRUE(device.heard->gets("provisioned 0"));
    expectAfter(device, 1s, "getConfigs_begin");
    EXPECT_TRUE(device.reaches(Connected));
}

TEST_F(Provisioning, WaitsTenMinutesAfterARefusalWhateverHappens) {
    cloud.misbehave("getConfigs", CloudFault::refuse("maintenance").once());
    const Device device(cloud, "another app's key");
    signIn(device);
    for (const char* outcome : {"unprovisioned 8", "unprovisioned 2"}) {
        ASSERT_TRUE(device.heard->gets(outcome));
        device->refresh();
        expectAfter(device, 10min, "getConfigs_begin");
    }
    EXPECT_EQ(device.state(), Idle);
}

TEST_F(Provisioning, IsRepeatedWhenNoRouterHasAnsweredForAnHour) {
    cloud.misbehave("allocRandom", unreachable());
    const Device device(cloud);
    signIn(device);
    ASSERT_TRUE(device.reaches("5:1"));
    pass(device, 59min);
    ASSERT_TRUE(log->gets("allocRandom failed", 2));
    EXPECT_EQ(log->count("getConfigs_begin"), 1);
    pass(device, 1min);
    EXPECT_TRUE(device.heard->gets("provisioned", 2));
}

} // namespace
} // namespace Client::test
