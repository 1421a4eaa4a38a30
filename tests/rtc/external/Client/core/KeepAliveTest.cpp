#include "rtc/external/src/Client/ClientServers.h"
#include "tests/rtc/external/Client/core/Fixture.h"

namespace Client::test {
namespace {

using KeepAlive = ClientTest;
using Properties = ClientTest;

TEST_F(KeepAlive, LogsInAgainWhenTheRouterFallsSilent) {
    const Device device(cloud);
    connect(device);
    for (const auto& [period, limit] : {std::pair(30, 60s), std::pair(120, 120s)}) {
        device->setKeepAlivePeriod(period);
        pass(device, 50s);
        EXPECT_TRUE(ClientAgent(cloud.clientAgent("ann")).checkAlive());
        expectAfter(device, limit, "keepAlive timeout");
        ASSERT_TRUE(device.reaches(Connected));
    }
    EXPECT_EQ(log->count("login2 successed"), 2);
}

TEST_F(KeepAlive, StaysLoggedInForAsLongAsTheRouterAsks) {
    const Device device(cloud);
    connect(device);
    cloud.setCheckingAlive(true);
    for (int round = 1; round <= 14; ++round) {
        pass(device, 30s);
        ASSERT_TRUE(log->gets("Agent call finished,cmd[checkAlive", round));
    }
    EXPECT_EQ(device.heard->lines("status").back(), "status 2:0");
    EXPECT_EQ(cloud.calls("login2"), 0);
}

TEST_F(KeepAlive, AsksBothRoutersUnlessInTheBackgroundWithoutMedia) {
    constexpr const char* Answered = "Agent call finished,cmd[keepAlive";
    const Device device(cloud);
    connect(device);
    device->setClientBackground(true);
    pass(device, 30s);
    EXPECT_EQ(log->count("Agent call,cmd[keepAlive"), 0);
    device->mediaIncRef();
    device.tick();
    ASSERT_TRUE(log->gets(Answered, 2));
    device->mediaDecRef();
    device->setClientBackground(false);
    expectAfter(device, 30s, "Agent call,cmd[keepAlive");
    ASSERT_TRUE(log->gets(Answered, 4));
    EXPECT_EQ(cloud.calls("login2"), 0);
}

TEST_F(Properties, ArePublishedWhenTheyChange) {
    const Device device(cloud);
    connect(device);
    device->setClientProperty("ClientId", "phone");
    device.tick();
    EXPECT_EQ(log->count("setProps_begin"), 0);

    device->setClientPropertys({{"a", "1"}, {"b", "2"}});
    ASSERT_TRUE(log->gets("setProps successed"));
    device->setClientProperty("b", "3");
    ASSERT_TRUE(log->gets("setProps successed", 2));
    EXPECT_EQ(cloud.clientProperties("ann"), (StrStrMap{{"a", "1"}, {"b", "3"}}));
}

TEST_F(Properties, AreNotTriedAgainInTheBackground) {
    const Device device(cloud);
    connect(device);
    device->setClientBackground(true);
    cloud.misbehave("setProps", unreachable().once());
    device->setClientProperty("a", "1");
    ASSERT_TRUE(log->gets("setProps failed"));
    pass(device, 10s);
    EXPECT_EQ(log->count("setProps_begin"), 1);
    device->setClientBackground(false);
    EXPECT_TRUE(log->gets("setProps successed"));
}

TEST_F(Properties, AreNotSetBackByACallOfAnEarlierLogin) {
    const Device device(cloud);
    connect(device);
    device->setClientBackground(true);
    cloud.expireTokens();
    cloud.misbehave("login1", CloudFault::hold());
    device->setClientProperty("a", "old");
    ASSERT_TRUE(eventually([&] { return cloud.calls("login1") == 2; }));
    device->setClientProperty("a", "new");
    ASSERT_TRUE(eventually([&] { return cloud.release() > 0; }));
    ASSERT_TRUE(log->gets("setProps successed"));
    EXPECT_EQ(cloud.clientProperties("ann")["a"], "new");
    EXPECT_EQ(cloud.calls("setProps"), 2);
}

TEST_F(KeepAlive, LogsInAgainAfterThreeFailuresOfOneKind) {
    const Device device(cloud);
    const struct {
        const char* operation;
        std::function<void()> cause;
        std::chrono::milliseconds interval;
        const char* step;
        const char* verdict;
    } cases[] = {
        {"setProps", [&] { device->setClientProperty("a", "1"); }, 3s, "setProps_begin", "setPropsError over 3 times"},
        {"recvRequests", [&] { cloud.pushMessage("ann", "news", {}); }, 500ms, "recvRequest begin",
         "recvRequestError over 3 times"},
        {"readOfflineMessages", [&] { cloud.storeMessage("ann", "news", {}); }, 3s, "readOfflineMessages_begin",
         "recvMessageError over 3 times"},
    };
    connect(device);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.operation);
        const std::string failed = std::string(c.operation) + " failed";
        const int logins = log->count("login1 successed") + log->count("login2 successed");
        cloud.misbehave(c.operation, CloudFault::refuse("broken"));
        c.cause();
        for (int failures = 1; failures <= 2; ++failures) {
            ASSERT_TRUE(log->gets(failed, failures));
            EXPECT_EQ(log->count(c.verdict), 0);
            expectAfter(device, c.interval, c.step);
        }
        ASSERT_TRUE(log->gets(c.verdict));
        EXPECT_TRUE(
            eventually([&] { return log->count("login1 successed") + log->count("login2 successed") > logins; }));
        cloud.behave();
        device->stopConnect();
        device->logout();
        connect(device);
    }
}

} // namespace
} // namespace Client::test
