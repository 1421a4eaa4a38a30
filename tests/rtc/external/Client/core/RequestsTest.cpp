#include "rtc/external/src/Client/ClientServers.h"
#include "tests/rtc/external/Client/core/Fixture.h"

namespace Client::test {
namespace {

#define GREETER_OPERATIONS(OP) OP(greet, (String name), (String greeting))
COMMON_INTERFACE(Greeter, Test, GREETER_OPERATIONS);

struct Host : GreeterServer, Journal {
    bool greet(const Call&, const String& name, String& greeting) override {
        add(name);
        greeting = "hello " + name;
        return true;
    }
};

constexpr const char* Fetch = "recvRequest begin";

class Requests : public ClientTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(device->addServer("Greeter", host));
        connect(device);
        greeter = cloud.relayAgent("ann", "Greeter");
    }

    /// Its answer is written down as "answered".
    void announce(long long position, const StrStrMap& notification = {}) {
        const auto onAnswer = [answers = answers](int result, const Handle<IputStream>& reply) {
            answers->add(ClientAgent::moreRequest_end(result, reply) ? "answered" : "failed");
        };
        const int before = log->count("moreRequest_begin");
        ClientAgent(cloud.clientAgent("ann")).moreRequest_begin(makeAsync(onAnswer), position, notification);
        ASSERT_TRUE(log->gets("moreRequest_begin", before + 1));
    }

    const Device device{cloud};
    const Handle<Host> host = makeHandle<Host>();
    const std::shared_ptr<Journal> answers = std::make_shared<Journal>();
    GreeterAgent greeter;
};

TEST_F(Requests, RunOnTheClientsServersAndTheirResultsGoBack) {
    String greeting;
    ASSERT_TRUE(greeter.greet("bob", greeting));
    EXPECT_EQ(greeting, "hello bob");
    EXPECT_TRUE(device.heard->gets("more"));
    EXPECT_FALSE(device->addServer("Greeter", host));

    device->removeServer("Greeter");
    EXPECT_FALSE(greeter.greet("bob", greeting));
    EXPECT_EQ(getLastReason(), "server-error:object not found");
}

TEST_F(Requests, ThatWaitedAreFetchedAfterTheLoginAHundredAtATime) {
    cloud.dropConnections();
    ASSERT_TRUE(device.reaches(Idle));
    for (int number = 1; number <= 150; ++number)
        greeter.greet_begin(nullptr, String(number));
    ASSERT_TRUE(eventually([&] { return int(cloud.requestPosition("ann")) == 150; }));

    device->refresh();
    ASSERT_TRUE(eventually([&] { return cloud.calls("sendReply") == 100; }));
    expectAfter(device, 500ms, Fetch);
    ASSERT_TRUE(eventually([&] { return cloud.calls("sendReply") == 150; }));
    const auto served = host->lines();
    EXPECT_EQ(served.size(), 150u);
    EXPECT_EQ(std::set(served.begin(), served.end()).size(), 150u);
}

TEST_F(Requests, WhoseResultWasLostAreAnsweredOnACheckWithoutRunningAgain) {
    cloud.misbehave("sendReply", unreachable().once());
    greeter.greet_begin(makeAsync([answers = answers](int result, const auto& reply) {
                            String greeting;
                            GreeterAgent::greet_end(result, reply, greeting);
                            answers->add(greeting);
                        }),
                        "bob");
    ASSERT_TRUE(eventually([&] { return cloud.calls("sendReply") == 1; }));
    device->checkRequests();
    EXPECT_TRUE(answers->gets("hello bob"));
    EXPECT_THAT(host->lines(), ElementsAre("bob"));
}

TEST_F(Requests, AreFetchedThreeTimesInTheBackgroundAndOnlyWithinAMinuteOfTheirNotice) {
    device->setClientBackground(true);
    cloud.misbehave("recvRequests", unreachable());
    greeter.greet_begin(nullptr, "bob");
    for (int failures = 1; failures <= 2; ++failures) {
        ASSERT_TRUE(log->gets("recvRequests failed", failures));
        expectAfter(device, 5s, Fetch);
    }
    ASSERT_TRUE(log->gets("recvRequests failed", 3));
    pass(device, 10s);
    EXPECT_EQ(device.state(), Connected);

    cloud.behave();
    pass(device, 40s);
    device->setClientBackground(false);
    EXPECT_EQ(log->count(Fetch), 3);
    device->checkRequests();
    EXPECT_TRUE(host->gets("bob"));
}

TEST_F(Requests, AreNotRewoundByANoticeThatWasOvertaken) {
    String greeting;
    ASSERT_TRUE(greeter.greet("bob", greeting) && greeter.greet("eve", greeting));
    ASSERT_TRUE(log->gets("Agent call finished,cmd[sendReply", 2) && device.heard->gets("more", 2));
    const long long last = cloud.requestPosition("ann");
    const auto fetchesAfterRewinding = [&] {
        const int fetches = log->count(Fetch), notices = device.heard->count("more");
        announce(last - 1);
        EXPECT_TRUE(device.heard->gets("more", notices + 1));
        announce(last);
        EXPECT_TRUE(device.heard->gets("more", notices + 2));
        return log->count(Fetch) - fetches;
    };
    EXPECT_EQ(fetchesAfterRewinding(), 0);
    pass(device, 6s);
    EXPECT_EQ(fetchesAfterRewinding(), 1);
}

TEST_F(Requests, FromAThirdGenerationMakeTheClientLogInByPassword) {
    announce(77LL << 32);
    ASSERT_TRUE(device.heard->gets("more"));
    EXPECT_EQ(device.state(), Connected);
    announce(78LL << 32);
    EXPECT_TRUE(log->gets("login1 successed", 2));
    EXPECT_EQ(cloud.calls("login2"), 0);
}

TEST_F(Requests, MayComeWithANotification) {
    String greeting;
    EXPECT_TRUE(greeter.greet("bob", greeting, CallParams::create({{"Notify.Command", "Ring"}})));
    EXPECT_THAT(device.heard->lines("notification"), ElementsAre("notification Ring"));
    announce(cloud.requestPosition("ann"), {{"Notify.Command", "Ring"}});
    EXPECT_TRUE(answers->gets("answered"));
}

TEST_F(Requests, NotificationIsShownOnceAndAnsweredWhenItIsEnded) {
    const long long position = cloud.requestPosition("ann");
    const StrStrMap invite{{"Notify.Command", "Invite"}};
    announce(position, invite);
    announce(position, invite);
    ASSERT_TRUE(ClientAgent(cloud.clientAgent("ann")).checkAlive());
    EXPECT_THAT(answers->lines(), ElementsAre());

    device->onNotification_end(position);
    announce(position, invite);
    ASSERT_TRUE(answers->gets("answered", 3));
    EXPECT_EQ(device.heard->count("notification"), 1);

    pass(device, 30s);
    announce(position, invite);
    EXPECT_EQ(device.heard->count("notification"), 2);
}

} // namespace
} // namespace Client::test
