#include "tests/rtc/Common/runtime/Echo.h"

using namespace Demo;

namespace {

struct Rooms final : ServerLocator {
    void locate(const ObjectId& id, const Handle<ServerLocateResult>& result) override {
        if (id.identity == "broken")
            throw Exception("out of order");
        if (id.identity == "burnt")
            throw std::runtime_error("on fire");
        if (id.identity == "open")
            result->onLocated(makeHandle<Echo>("a room"), false, "");
        else
            result->onLocated(nullptr, id.identity == "moved", id.identity == "moved" ? "" : "no such room");
    }
};

struct Porter final : RequestReceiver {
    void request(const Handle<ServerCall>& call, const String&, const Stream&) override {
        EchoServer::echo_end(call, true, "the porter");
    }
};

int portOf(const Handle<Adapter>& adapter) {
    EndpointVec endpoints;
    adapter->getEndpoints(endpoints);
    return endpoints.empty() ? 0 : endpoints[0].port;
}

struct Adapters : testing::Test {
    void slowPass() {
        clock.advance(2s);
        server->refresh();
    }

    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    TestApplication server{"Server", {{"CloudId", "east"}}};
    const Handle<Adapter> adapter = server.serve("Main", "echo", makeHandle<Echo>("the server"));
};

} // namespace

TEST_F(Adapters, RouteARequestByAdapterCategoryAndIdentity) {
    TestApplication client("Client");
    const Handle<ObjectAgent> router = client->createAgent(adapter->getObjectIdText("echo", ""), false);
    const auto answerFor = [&](const char* id) {
        const EchoAgent agent = client->createAgent(id, false);
        agent->setRouter(router);
        return whoAnswers(agent);
    };
    EXPECT_TRUE(adapter->addServerLocator("room", makeHandle<Rooms>(), false));
    EXPECT_FALSE(adapter->addServerLocator("ro@m", makeHandle<Rooms>(), false));
    EXPECT_FALSE(adapter->addServer("echo", makeHandle<Echo>("an impostor"), false));

    const char* const cases[][3] = {
        // the id, who answers it, and who does when there is a request receiver
        {"echo", "the server", "the server"},
        {"echo@Server.Main$east", "the server", "the server"},
        {"room/open", "a room", "a room"},
        {"room/shut", "no such room", "no such room"},
        {"room/moved", "server-error:object not found", "server-error:object not found"},
        {"room/broken", "out of order", "out of order"},
        {"room/burnt", "server-error:on fire", "server-error:on fire"},
        {"hall/echo", "server-error:object not found", "the porter"},
        {"nobody", "server-error:object not found", "the porter"},
        {"echo@Server.Other", "server-error:invalid adapter", "the porter"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(answerFor(c[0]), c[1]) << c[0];
    adapter->setRequestReceiver(makeHandle<Porter>());
    for (const auto& c : cases)
        EXPECT_EQ(answerFor(c[0]), c[2]) << c[0];

    adapter->deactivate();
    EXPECT_EQ(answerFor("echo"), "server-error:adapter not activated");
}

TEST_F(Adapters, AreCalledWithoutAConnectionFromTheirOwnApplication) {
    const EchoAgent local = server->createAgent("echo@Server.Main", false);
    EXPECT_EQ(whoAnswers(local), "the server");
    EXPECT_FALSE(local->getConnection());

    adapter->setLocalCall(false);
    EXPECT_THAT(whoAnswers(server->createAgent("echo@Server.Main", false)), StartsWith("agent-error:no connections:"));
}

TEST_F(Adapters, FollowTheirEndpointSettingButNotIntoNonsense) {
    const int port = portOf(adapter);
    server->setConfig("Server.Main.Endpoints", "smoke -h 127.0.0.1");
    slowPass();
    EXPECT_EQ(portOf(adapter), port);

    const Handle<Adapter> twin = server->createAdapter("Main", true);
    EXPECT_FALSE(twin->activate(0));
    EXPECT_FALSE(twin->activate(0));
    EXPECT_EQ(server.statistic("Main.Endpoints"), "smoke -h 127.0.0.1[ERROR]");

    server->setConfig("Server.Main.Endpoints", "udp -h 127.0.0.1");
    slowPass();
    EXPECT_THAT(server.statistic("Main.Endpoints").str(), StartsWith("udp -h 127.0.0.1 -p "));
}

TEST_F(Adapters, SearchTheirRangeAndWaitForAPortThatIsTaken) {
    const int taken = portOf(adapter);
    server->setConfig("Server.Ranged.Endpoints", "tcp -h 127.0.0.1 -p " + String(taken) + ".." + String(taken + 20));
    server->setConfig("Server.Fixed.Endpoints", "udp -pt -h 127.0.0.1 -p " + String(taken));
    EXPECT_THAT(portOf(server.serve("Ranged", "echo", makeHandle<Echo>())),
                testing::AllOf(testing::Gt(taken), testing::Le(taken + 20)));

    const Handle<Adapter> fixed = server.serve("Fixed", "echo", makeHandle<Echo>());
    EXPECT_EQ(portOf(fixed), 0);
    adapter->deactivate();
    EXPECT_TRUE(eventually([&] { return portOf(fixed) == taken; }, [&] { slowPass(); }));
}

TEST(Adapter, NamesItsObjectsForOthers) {
    TestApplication member(Application::create("media",
                                               {{"global.CloudId", "east"},
                                                {"global.DefaultEndpointHosts", "-h 127.0.0.1"},
                                                {"global.DefaultEndpointMaps", "-m:10. inside -m outside"},
                                                {"global.DefaultEndpoints", "tcp -hdflt -mdflt"},
                                                {"global.Direct.Group.Endpoints0", "tcp -h first -p 80"},
                                                {"global.Direct.Group.Endpoints1", "tcp -h second"}},
                                               4, 2));
    ASSERT_TRUE(member->activate());
    const Handle<Adapter> named = member.serve("Named", "echo", makeHandle<Echo>(), false);
    EXPECT_EQ(named->getObjectIdText("echo", ""), "echo@media4-2.Named");
    EXPECT_EQ(named->getObjectIdText(ObjectId("room/1"), ""), "room/1@media4-2.Named$east");
    EXPECT_EQ(named->getReplicaObjectIdText(3, "echo"), "echo@media4-3.Named$east");
    EXPECT_EQ(named->getReplicaObjectIdText(65'536, "echo"), "");

    const Handle<Adapter> direct = member.serve("Direct", "echo", makeHandle<Echo>());
    const String port = String(portOf(direct));
    EXPECT_EQ(direct->getObjectIdText("echo", "10.0.0.9"), "echo:tcp -h inside -p " + port + ";");
    EXPECT_EQ(direct->getObjectIdText("echo", "8.8.8.8"), "echo:tcp -h outside -p " + port + ";");
    EXPECT_EQ(direct->getReplicaObjectIdText(0, "echo"), "echo:tcp -h first -p 80;");
    EXPECT_EQ(direct->getReplicaObjectIdText(1, "echo"), "");
    EXPECT_EQ(direct->getReplicaObjectIdText(3, "echo"), "");
    EXPECT_EQ(member->createClientAdapter()->getObjectIdText("echo", ""), "");
}
