// Calls to hosts that are given by name.
#include "Common/Connection.h"
#include "Common/Net.h"
#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/rtc/Common/support/SlowNames.h"

using namespace Demo;
using support::SlowNames;

namespace {

struct Names : testing::Test {
    EchoAgent agentByName(const Handle<Adapter>& at) {
        ObjectId id(at->getObjectIdText("echo", ""));
        id.endpoints[0].host = "echo.example";
        return client->createAgent(id, false);
    }
    EchoAgent agentByName() { return agentByName(adapter); }

    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    const Handle<Echo> echo = makeHandle<Echo>("first");
    TestApplication server{"Server"};
    TestApplication client{"Client"};
    const Handle<Adapter> adapter = server.serve("Main", "echo", echo);
};

struct Order final : AgentAsync {
    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        String answer;
        inOrder += EchoAgent::echo_end(result, reply, answer) && answer == "first" + String(inOrder.load());
    }
    std::atomic<int> inOrder = 0;
};

} // namespace

TEST_F(Names, ThatAreSlowHoldUpTheirOwnCallsAlone) {
    SlowNames names;
    const EchoAgent byName = agentByName();
    const Handle<Order> order = makeHandle<Order>();
    int sent = 0;
    while (sent < 100)
        byName.echo_begin(order, String(sent++));

    // Time-outs and other calls go on, on the manager's thread and here.
    const EchoAgent impatient = agentByName();
    impatient->setTimeout(10);
    const Handle<Ending> ending = makeHandle<Ending>();
    impatient.echo_begin(ending, "");
    ASSERT_TRUE(ending->wait([&] { clock.advance(50ms); }));
    EXPECT_EQ(ending->reason, "agent-error:request timeout");
    EXPECT_EQ(whoAnswers(client->createAgent(adapter->getObjectIdText("echo", ""), false)), "first");
    EXPECT_EQ(order->inOrder, 0);

    names.answer();
    EXPECT_TRUE(eventually([&] { return order->inOrder == sent; },
                           [&] {
                               if (sent < 200)
                                   byName.echo_begin(order, String(sent++));
                           }));
}

TEST_F(Names, DoNotHoldUpTheEndOfTheApplication) {
    const SlowNames names;
    const Handle<Ending> ending = makeHandle<Ending>();
    agentByName().echo_begin(ending, "");
    client.stop();
    EXPECT_EQ(ending->count, 1);
}

TEST_F(Names, KeepTheirOldAddressesUntilThereAreNewOnes) {
    SlowNames names;
    names.answer();
    const EchoAgent byName = agentByName();
    EXPECT_EQ(whoAnswers(byName), "first");

    names.hang();
    clock.advance(31min);
    EXPECT_EQ(whoAnswers(byName), "first");
    EXPECT_EQ(whoAnswers(agentByName()), "first");
    EXPECT_TRUE(eventually([&] { return names.lookups() == 2; }));
}

TEST_F(Names, AreAskedForAgainWhenTheNetworkChanges) {
    SlowNames names;
    const Handle<Ending> ending = makeHandle<Ending>();
    agentByName().echo_begin(ending, "");
    ASSERT_TRUE(eventually([&] { return names.lookups() == 1; }));

    SlowNames reachable;
    reachable.answer();
    clock.advance(1ms);
    client->closeConnections();
    ASSERT_TRUE(ending->wait());
    EXPECT_EQ(ending->result, 0);
}

TEST_F(Names, AreResolvedAgainUntilACallsPatienceEnds) {
    auto unknown = std::make_unique<SlowNames>(StrSet());
    unknown->answer();
    const EchoAgent byName = agentByName();
    const Handle<Ending> ending = makeHandle<Ending>();
    byName.echo_begin(ending, "");
    ASSERT_TRUE(ending->wait([&] { clock.advance(100ms); }));
    EXPECT_EQ(ending->reason, "agent-error:no endpoints");

    unknown.reset();
    SlowNames known;
    known.answer();
    clock.advance(2s);
    EXPECT_EQ(whoAnswers(byName), "first");
}

TEST_F(Names, WithAddressesThatHaveNoRouteLeadToTheOthers) {
    struct Watcher final : AgentListener {
        void onSendRequest(const Handle<ObjectAgent>&, const String&) override {}
        void onChangeConnection(const Handle<ObjectAgent>&, const Handle<Connection>&) override { ++connections; }
        std::atomic<int> connections = 0;
    };
    // A link-local address leads nowhere without the name of its link.
    SlowNames names({"127.0.0.1", "fe80::1"});
    names.answer();
    server->setConfig("Server.Datagrams.Endpoints", "udp -h 127.0.0.1");
    const Handle<Adapter> datagrams = server.serve("Datagrams", "echo", echo);
    const Handle<Watcher> watcher = makeHandle<Watcher>();
    for (int i = 1; i <= 10; ++i) {
        const EchoAgent byName = agentByName(datagrams);
        byName->setConnCache(false);
        byName->setAgentListener(watcher);
        EXPECT_EQ(whoAnswers(byName), "first");
        ASSERT_EQ(watcher->connections, i);
    }
}
