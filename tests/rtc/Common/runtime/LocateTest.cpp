#include "Common/FrameworkAgents.h"
#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/rtc/Common/support/SlowNames.h"

using namespace Demo;

namespace {

/// A locator that knows what adapters have published to it, and in which adapter each "room/..." is.
class Registry final : public Serves<LocatorServer, ObjectLocatorServer> {
public:
    bool knows(const String& name) {
        StrVec endpoints, adapters;
        return find(name, endpoints, adapters);
    }

    std::atomic<int> adapterLocates = 0;
    String roomAdapter;

private:
    struct Entry {
        String endpoint;
        StrSet names;
    };

    static void checkPassword(const Handle<ServerCall>& call, const char* expected) {
        if (String password; !call->getParams()->getParam("LocatePassword", password) || password != expected)
            throw Exception("wrong password");
    }

    bool updateAdapter(const Handle<ServerCall>& call, const String& adapter, const EndpointVec& endpoints,
                       const StrSet& categories, const StrSet& identities) override {
        checkPassword(call, "write");
        Entry entry{encodeEndpointVec(endpoints), identities};
        entry.names.insert(categories.begin(), categories.end());
        entry.names.insert(adapter);
        std::lock_guard lock(_mutex);
        _adapters[adapter] = entry;
        return true;
    }
    bool locateAdapter(const Handle<ServerCall>& call, const String& adapter, StrVec& endpoints, int& span) override {
        ++adapterLocates;
        StrVec adapters;
        return locateObject(call, adapter, endpoints, adapters, span);
    }
    bool locateCategory(const Handle<ServerCall>& call, const String& category, StrVec& endpoints, StrVec& adapters,
                        int& span) override {
        return locateObject(call, category, endpoints, adapters, span);
    }
    bool locateObject(const Handle<ServerCall>& call, const String& name, StrVec& endpoints, StrVec& adapters,
                      int& span) override {
        checkPassword(call, "read");
        span = 1;
        const bool found = find(name, endpoints, adapters);
        call->setReason(found ? "" : "unknown " + name);
        return found;
    }
    bool locateObject(const Handle<ServerCall>&, const String&, const bool&, String& adapter) override {
        adapter = roomAdapter;
        return true;
    }

    bool find(const String& name, StrVec& endpoints, StrVec& adapters) {
        std::lock_guard lock(_mutex);
        for (const auto& [adapter, entry] : _adapters) {
            if (entry.names.count(name) && !entry.endpoint.empty()) {
                endpoints.push_back(entry.endpoint);
                adapters.push_back(adapter);
            }
        }
        return !endpoints.empty();
    }

    std::mutex _mutex;
    std::map<String, Entry> _adapters;
};

struct Rooms final : ServerLocator {
    explicit Rooms(const String& name) : server(makeHandle<Echo>(name)) {}
    void locate(const ObjectId&, const Handle<ServerLocateResult>& result) override {
        result->onLocated(Handle<ObjectServer>(server), true, "moved away");
    }
    Handle<ObjectServer> server;
};

struct Locating : testing::Test {
    Locating() {
        const Handle<Adapter> adapter = home.serve("Main", "Locator", registry);
        settings = {{"Locators", adapter->getObjectIdText("Locator", "")},
                    {"LocateManager.ReadPassword", "read"},
                    {"LocateManager.WritePassword", "write"}};
        adapter->removeServer("Locator");
        adapter->addServer("Locator", registry, true);
        for (const auto& [key, value] : settings)
            home->setConfig("global." + key, value);
        EXPECT_TRUE(learns("Locator", home));
    }

    bool learns(const String& name, TestApplication& publisher) {
        return eventually([&] { return registry->knows(name); }, [&] { pass(publisher); });
    }
    /// Brings on the next slow pass, leaving real time in between for the calls that the last one has begun.
    void pass(TestApplication& application) {
        if (rtc::monotonicTime() < nextSkip)
            return;
        clock.advance(2s);
        nextSkip = rtc::monotonicTime() + 300ms;
        application->refresh();
    }

    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    std::chrono::nanoseconds nextSkip{};
    const Handle<Registry> registry = makeHandle<Registry>();
    TestApplication home{"Home"};
    StrStrMap settings;
};

} // namespace

TEST_F(Locating, FindsAnObjectByAdapterIdentityOrCategory) {
    TestApplication server("Server", settings), client("Client", settings);
    server.serve("Main", "echo", makeHandle<Echo>("the server"), false)
        ->addServerLocator("room", makeHandle<Rooms>("a room"), true);
    ASSERT_TRUE(learns("room", server));

    EXPECT_EQ(whoAnswers(client->createAgent("echo@Server.Main", false)), "the server");
    EXPECT_EQ(whoAnswers(client->createAgent("room/1", false)), "a room");
    String id;
    EXPECT_TRUE(EchoAgent(client->createAgent("echo", false)).param("id", id));
    EXPECT_EQ(id, "echo@Server.Main");

    EXPECT_EQ(whoAnswers(client->createAgent("nobody", false)), "agent-error:unknown nobody");
    EXPECT_EQ(whoAnswers(client->createAgent("echo@Server.Main$west", false)), "agent-error:unknown $west");
}

TEST_F(Locating, AsksOnceForManyCallsAndForgetsWhatIsNotUsed) {
    TestApplication server("Server", settings), client("Client", settings);
    const Handle<Echo> echo = makeHandle<Echo>();
    server.serve("Main", "echo", echo, false);
    ASSERT_TRUE(learns("echo", server));

    for (int i = 0; i < 20; ++i)
        EchoAgent(client->createAgent("echo@Server.Main", false)).echo_begin(nullptr, "");
    ASSERT_TRUE(eventually([&] { return echo->echoes == 20; }));
    EXPECT_EQ(registry->adapterLocates, 1);

    const auto listsAre = [&](const char* count) {
        return eventually([&] { return client.statistic("LocateManager.AdapterItems") == count; },
                          [&] { pass(client); });
    };
    EXPECT_TRUE(listsAre("1"));
    clock.advance(31min);
    EXPECT_TRUE(listsAre("0"));
}

TEST_F(Locating, FollowsAnAdapterThatMovesButDoesNotPesterTheLocator) {
    TestApplication client("Client", settings), server("Server", settings);
    const Handle<Adapter> old = server.serve("Main", "echo", makeHandle<Echo>("old"), false);
    ASSERT_TRUE(learns("echo", server));
    const EchoAgent agent = client->createAgent("echo@Server.Main", false);
    EXPECT_EQ(whoAnswers(agent), "old");

    old->deactivate();
    server.serve("Main", "echo", makeHandle<Echo>("new"), false)->addServer("marker", makeHandle<Echo>(), true);
    ASSERT_TRUE(learns("marker", server));
    EXPECT_EQ(whoAnswers(agent), "new");

    // An entry that is wrong and stays so: the first locate, and three forced ones.
    EndpointVec elsewhere;
    server.serve("Other", "echo", makeHandle<Echo>())->getEndpoints(elsewhere);
    ASSERT_TRUE(LocatorAgent(client->createAgent(settings["Locators"], true))
                    .updateAdapter("Ghost.Main", elsewhere, {}, {}, CallParams::create({{"LocatePassword", "write"}})));
    registry->adapterLocates = 0;
    EXPECT_EQ(whoAnswers(client->createAgent("echo@Ghost.Main", false)), "server-error:invalid adapter");
    EXPECT_THAT(registry->adapterLocates.load(), testing::AllOf(testing::Ge(2), testing::Le(4)));
}

TEST_F(Locating, MayLeadToAHostByName) {
    TestApplication server("Server", settings), client("Client", settings);
    EndpointVec endpoints;
    server.serve("Main", "echo", makeHandle<Echo>("the server"))->getEndpoints(endpoints);
    endpoints[0].host = "echo.example";
    ASSERT_TRUE(
        LocatorAgent(client->createAgent(settings["Locators"], true))
            .updateAdapter("Server.Main", endpoints, {}, {}, CallParams::create({{"LocatePassword", "write"}})));

    support::SlowNames names;
    const Handle<Ending> ending = makeHandle<Ending>();
    EchoAgent(client->createAgent("echo@Server.Main", false)).echo_begin(ending, "");
    ASSERT_TRUE(eventually([&] { return names.lookups() == 1; }));
    client.stop();
    EXPECT_EQ(ending->count, 1);

    names.answer();
    TestApplication other("Client", settings);
    EXPECT_EQ(whoAnswers(other->createAgent("echo@Server.Main", false)), "the server");
}

TEST_F(Locating, AsksACategorysOwnLocatorAgainWhenTheObjectHasMoved) {
    settings["Locators.room"] = settings["Locators"];
    TestApplication server("Server", settings), client("Client", settings);
    const Handle<Rooms> first = makeHandle<Rooms>("first");
    server.serve("A", "a", makeHandle<Echo>(), false)->addServerLocator("room", first, false);
    server.serve("B", "b", makeHandle<Echo>(), false)->addServerLocator("room", makeHandle<Rooms>("second"), false);
    ASSERT_TRUE(learns("a", server) && learns("b", server));

    const EchoAgent room = client->createAgent("room/1", false);
    registry->roomAdapter = "Server.A";
    EXPECT_EQ(whoAnswers(room), "first");
    first->server = nullptr;
    registry->roomAdapter = "Server.B";
    EXPECT_EQ(whoAnswers(room), "second");
}

TEST_F(Locating, AnAdapterShowsItsObjectsOnlyWhenReadyAndInService) {
    TestApplication server("Server", settings);
    const Handle<Adapter> adapter = server->createAdapter("Main", false);
    adapter->addServer("echo", makeHandle<Echo>(), true);
    ASSERT_TRUE(adapter->activate(120'000));
    ASSERT_TRUE(learns("Server.Main", server));
    EXPECT_FALSE(registry->knows("echo"));

    clock.advance(2min);
    EXPECT_TRUE(learns("echo", server));
    server->setOutOfService(true);
    EXPECT_TRUE(eventually([&] { return !registry->knows("echo"); }, [&] { pass(server); }));
}
