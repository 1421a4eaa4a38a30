#include "Common/Connection.h"
#include "Common/Net.h"
#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/support/ExpectedExceptions.h"

#include <sys/wait.h>
#include <unistd.h>

#include <random>
#include <thread>

using namespace Demo;

namespace {

String noise(size_t size) {
    std::string bytes(size, 0);
    std::generate(bytes.begin(), bytes.end(), std::minstd_rand());
    return bytes;
}

String endpointsOf(const Handle<Adapter>& adapter) {
    EndpointVec endpoints;
    adapter->getEndpoints(endpoints);
    return encodeEndpointVec(endpoints);
}

struct EveryWay : testing::TestWithParam<std::tuple<const char*, const char*>> {
    String endpoint() const { return String(std::get<0>(GetParam())) + " -h " + std::get<1>(GetParam()); }
};

struct Call : testing::Test {
    ~Call() override { echo->answerHeld(); }

    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    const Handle<Echo> echo = makeHandle<Echo>("first");
    TestApplication server{"Server"};
    TestApplication client{"Client"};
    const Handle<Adapter> adapter = server.serve("Main", "echo", echo);
    const EchoAgent agent = client->createAgent(adapter->getObjectIdText("echo", ""), false);
    const Handle<Ending> ending = makeHandle<Ending>();
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Loopback, EveryWay,
                         testing::Combine(testing::Values("tcp", "stcp", "udp", "sudp"),
                                          testing::Values("127.0.0.1", "::1")));

TEST_P(EveryWay, CarriesAnswersRefusalsAndFailures) {
    TestApplication server("Server", {{"Main.Endpoints", endpoint() + " -z 1000"}});
    TestApplication client("Client");
    const String id = server.serve("Main", "echo", makeHandle<Echo>())->getObjectIdText("echo", "");
    if (id.empty() && endpoint().view().ends_with("::1"))
        GTEST_SKIP() << "no IPv6 on loopback";
    const EchoAgent agent = client->createAgent(id, true);

    for (const String& text : {String("hello"), noise(150'000), String(std::string(500'000, 'z'))}) {
        String answer;
        ASSERT_TRUE(agent.echo(text, answer)) << getLastReason();
        EXPECT_TRUE(answer == text);
    }
    EXPECT_EQ(agent->getConnection()->getProtocol(), std::get<0>(GetParam()));

    EXPECT_FALSE(agent.refuse("not today"));
    EXPECT_EQ(getLastReason(), "not today");
    EXPECT_FALSE(agent.fail("agent-error:further on"));
    EXPECT_EQ(getLastReason(), "server-error:agent-error:further on");
    EXPECT_FALSE(agent.unserved());
    EXPECT_EQ(getLastReason(), "server-error:cmd not found");

    std::atomic<int> inOrder = 0;
    for (int i = 0; i < 200; ++i) {
        const auto onAnswer = [&inOrder](int result, const Handle<IputStream>& reply) {
            String answer;
            inOrder += EchoAgent::echo_end(result, reply, answer) && answer == String(inOrder.load());
        };
        agent.echo_begin(makeAsync(onAnswer), String(i));
    }
    EXPECT_TRUE(eventually([&] { return inOrder == 200; }));
}

TEST_P(EveryWay, ReachesAnotherProcess) {
    int idPipe[2], endPipe[2];
    ASSERT_EQ(pipe(idPipe) | pipe(endPipe), 0);
    const pid_t child = fork();
    if (child == 0) {
        close(endPipe[1]);
        TestApplication server("Server", {{"Main.Endpoints", endpoint()}});
        const String id = server.serve("Main", "echo", makeHandle<Echo>("child"))->getObjectIdText("echo", "");
        char byte = 0;
        _exit(write(idPipe[1], id.c_str(), id.size() + 1) < 0 || read(endPipe[0], &byte, 1) < 0);
    }

    close(idPipe[1]);
    char id[256] = {};
    ASSERT_GT(read(idPipe[0], id, sizeof id - 1), 0);
    if (id[0] || !endpoint().view().ends_with("::1")) {
        TestApplication client("Client");
        EXPECT_EQ(whoAnswers(client->createAgent(id, false)), "child");
    }
    close(endPipe[1]);
    waitpid(child, nullptr, 0);
}

TEST_F(Call, StampsItsParameters) {
    agent->setParams(CallParams::create({{"a", "agent's"}, {"b", "agent's"}}));
    const auto seen = [&](const char* key) {
        String value;
        EXPECT_TRUE(agent.param(key, value, CallParams::create({{"b", "call's"}, {"id", "forged"}})));
        return value;
    };
    const String first = seen("__magic");
    EXPECT_EQ(first.substr(16, -1), String("\0\0\0\0", 4));
    EXPECT_EQ(seen("__magic"), first.substr(0, 19) + "\1");
    client->setCallMagic("another login");
    EXPECT_NE(seen("__magic").substr(0, 16), first.substr(0, 16));

    EXPECT_EQ(seen("a"), "agent's");
    EXPECT_EQ(seen("b"), "call's");
    EXPECT_EQ(seen("id"), "echo");
}

TEST_F(Call, TimesOutOnceEvenWhenTheAnswerComesLate) {
    agent->setTimeout(10);
    agent.hold_begin(ending);
    ASSERT_TRUE(eventually([&] { return echo->held() == 1; }));
    const auto sent = rtc::monotonicTime();
    ASSERT_TRUE(ending->wait([&] { clock.advance(50ms); }));
    EXPECT_EQ(ending->result, resultCode(OutcomeTimeout));
    EXPECT_EQ(ending->reason, "agent-error:request timeout");
    EXPECT_GT(rtc::monotonicTime() - sent, 6s);

    echo->answerHeld();
    EXPECT_EQ(whoAnswers(agent), "first");
    EXPECT_EQ(ending->count, 1);
}

TEST_F(Call, GoesToTheNextEndpointWhenOneDies) {
    TestApplication spare("Spare");
    const String both = endpointsOf(adapter) + endpointsOf(spare.serve("Main", "echo", makeHandle<Echo>("second")));
    const EchoAgent either = client->createAgent("echo:" + both, false);
    either->setRqstRandom(false);
    EXPECT_EQ(whoAnswers(either), "first");
    server.stop();
    EXPECT_EQ(whoAnswers(either), "second");
    spare.stop();
    EXPECT_THAT(whoAnswers(either), StartsWith("agent-error:"));
}

TEST_F(Call, SpreadsOverTheEndpointsThatAnswer) {
    TestApplication spare("Spare");
    const Handle<Echo> second = makeHandle<Echo>();
    const String both = endpointsOf(adapter) + endpointsOf(spare.serve("Main", "echo", second));
    const EchoAgent either = client->createAgent("echo:" + both, false);
    for (int i = 0; i < 1000; ++i)
        whoAnswers(either);
    // A fresh endpoint gets one call in 33, and half of them once it has answered.
    EXPECT_EQ(echo->echoes + second->echoes, 1000);
    EXPECT_GT(std::min(echo->echoes, second->echoes), 100);
}

TEST_F(Call, OutlastsAPeerThatRestarts) {
    const String endpoints = endpointsOf(adapter);
    agent->setNetworkErrorRetry(60);
    agent.hold_begin(ending);
    ASSERT_TRUE(eventually([&] { return echo->held() == 1; }));
    server.stop();

    const Handle<Echo> again = makeHandle<Echo>();
    TestApplication restarted("Server", {{"Main.Endpoints", endpoints}});
    restarted.serve("Main", "echo", again);
    ASSERT_TRUE(eventually([&] { return again->held() == 1; }));
    again->answerHeld();
    ASSERT_TRUE(ending->wait());
    EXPECT_EQ(ending->result, 0);
}

TEST_F(Call, MovesToANewConnectionWhenTheNetworkChangesAndIsServedOnce) {
    const support::ExpectedExceptions expected;
    struct Watcher final : AgentListener {
        void onSendRequest(const Handle<ObjectAgent>&, const String&) override { ++requests; }
        void onChangeConnection(const Handle<ObjectAgent>&, const Handle<Connection>&) override {
            ++connections;
            throw Exception("neither loses the call nor ends a processor");
        }
        std::atomic<int> requests = 0, connections = 0;
    };
    const Handle<Watcher> watcher = makeHandle<Watcher>();
    agent->setAgentListener(watcher);
    agent.hold_begin(ending);
    ASSERT_TRUE(eventually([&] { return echo->held() == 1; }));

    client->closeConnections();
    ASSERT_TRUE(eventually([&] { return server.statistic("EventManager.ServerWaitCall") == "2"; },
                           [&] { clock.advance(100ms); }));
    EXPECT_EQ(echo->held(), 1u);
    echo->answerHeld();
    ASSERT_TRUE(ending->wait());
    EXPECT_EQ(ending->result, 0);
    EXPECT_EQ(watcher->requests, 1);
    EXPECT_EQ(watcher->connections, 2);
}

TEST_F(Call, FallsBackOnTheTcpPartnerWhenUdpDoesNotGetThrough) {
    server->setConfig("Server.Paired.Endpoints", "sudp -h 127.0.0.1 -pt");
    client->setConfig("Client.NetEmulator.Udp.SendLoss", "1000");
    const EchoAgent paired =
        client->createAgent(server.serve("Paired", "echo", echo)->getObjectIdText("echo", ""), false);
    EXPECT_EQ(whoAnswers(paired), "first");
    EXPECT_EQ(paired->getConnection()->getActiveSender()->getProtocol(), "tcp");
}

TEST_F(Call, TooBigToSendFailsInsteadOfGoingRoundInCircles) {
    EXPECT_EQ(whoAnswers(agent), "first");
    String answer;
    EXPECT_FALSE(agent.echo(std::string(64 << 20, 'x'), answer));
    EXPECT_THAT(getLastReason().str(), StartsWith("agent-error:connection send failed:"));
}

TEST_F(Call, CanceledEndsAtItsNextAttemptAndNoNewOneLeaves) {
    agent.hold_begin(ending);
    ASSERT_TRUE(eventually([&] { return echo->held() == 1; }));
    clock.advance(1ms);
    agent->cancelRqsts();
    client->closeConnections();
    ASSERT_TRUE(ending->wait());
    EXPECT_EQ(ending->reason, "agent-error:canceled");
    EXPECT_EQ(whoAnswers(agent), "agent-error:no result:echo:echo.Echo.Demo");
}

TEST_F(Call, UsesARoutersConnectionAndComesBackOverIt) {
    struct CallsBack final : EchoServer {
        bool echo(const Handle<ServerCall>& call, const String&, String& answer) override {
            return EchoAgent(call->getConnection()->createAgent("phone", true)).echo("", answer);
        }
    };
    adapter->addServer("caller", makeHandle<CallsBack>(), false);
    EXPECT_EQ(whoAnswers(agent), "first");
    agent->getConnection()->addServer("phone", makeHandle<Echo>("the client"));

    const EchoAgent routed = client->createAgent("caller", false);
    EXPECT_FALSE(agent->setRouter(routed.objectAgent()));
    EXPECT_TRUE(routed->setRouter(agent.objectAgent()));
    EXPECT_EQ(whoAnswers(routed), "the client");
}

TEST_F(Call, EndsWithItsApplicationWhereverItWaits) {
    agent->setNetworkErrorRetry(60);
    agent.hold_begin(ending);
    ASSERT_TRUE(eventually([&] { return echo->held() == 1; }));
    const EchoAgent nowhere = client->createAgent("echo:tcp -h 127.0.0.1 -p 1", false);
    nowhere->setNetworkErrorRetry(60);
    const Handle<Ending> restarting = makeHandle<Ending>();
    nowhere.echo_begin(restarting, "");

    client.stop();
    EXPECT_EQ(ending->count, 1);
    EXPECT_EQ(restarting->count, 1);
    EXPECT_EQ(whoAnswers(agent), "agent-error:application shut down");
}

TEST_F(Call, EveryOneEndsOnceWhileConnectionsCloseAndTheApplicationGoes) {
    std::atomic<int> begun = 0, ended = 0;
    std::vector<std::jthread> callers;
    for (int i = 0; i < 3; ++i) {
        callers.emplace_back([&](std::stop_token stop) {
            while (!stop.stop_requested()) {
                ++begun;
                agent.echo_begin(makeAsync([&](int, const Handle<IputStream>&) { ++ended; }), "");
                whoAnswers(agent);
                // Calls that fail at once would come faster than a slow machine ends them, and the stop waits for all.
                std::this_thread::sleep_for(1ms);
            }
        });
    }
    EXPECT_TRUE(eventually([&] { return ended > 500; }, [&] { (ended % 2 ? client : server)->closeConnections(); }));
    client.stop();
    callers.clear();
    EXPECT_EQ(ended, begun);
}

TEST_F(Call, AgentsAreSharedUntilNobodyHasAskedForThem) {
    const Handle<ObjectAgent> cached = client->createAgent("some/one", true);
    EXPECT_EQ(client->createAgent(ObjectId("some/one"), true), cached);
    EXPECT_NE(client->createAgent("some/one", false), cached);
    EXPECT_FALSE(client->createAgent("/one", true));
    EXPECT_FALSE(client->createAgent("/one", false));

    clock.advance(31min);
    client->refresh();
    EXPECT_NE(client->createAgent("some/one", true), cached);
}
