#include "Common/Evictor.h"
#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/support/ExpectedExceptions.h"

using namespace Demo;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Its objects behave as they are called; the diary tells of those released.
struct Loader final : ObjectLoader, Diary {
    Handle<ObjectServer> load(const ObjectId& id) override {
        const int number = ++loads;
        if (const auto action = take(whileLoading))
            action();
        return id.identity == "missing" ? nullptr : makeHandle<Echo>(id.identity + String(number));
    }
    bool validate(const ObjectId& key, const Handle<ObjectServer>&) override { return key.identity != "invalid"; }
    bool canEvict(const ObjectId& key, const Handle<ObjectServer>&) override {
        if (key.identity == "faulty")
            throw Exception("undecided");
        if (const auto action = key.identity == "a" ? take(whileJudging) : nullptr)
            action();
        return yielding && key.identity != "busy";
    }
    void release(const ObjectId& key, const Handle<ObjectServer>&) override { add(encodeObjectId(key)); }

    std::atomic<int> loads = 0;
    std::atomic<bool> yielding = true;
    std::function<void()> whileLoading;
    /// While "a" is judged: two threads may judge two servers at once.
    std::function<void()> whileJudging;

private:
    /// The test's thread and the application's own may both ask.
    std::function<void()> take(std::function<void()>& action) {
        const std::lock_guard lock(_mutex);
        return std::exchange(action, nullptr);
    }
    std::mutex _mutex;
};

struct Evictors : testing::Test {
    Handle<ObjectServer> locate(const String& identity) {
        struct Result final : ServerLocateResult {
            void onLocated(const Handle<ObjectServer>& found, bool, const String&) override { server = found; }
            Handle<ObjectServer> server;
        };
        const Handle<Result> result = makeHandle<Result>();
        evictor->locate(ObjectId("room/" + identity), result);
        return result->server;
    }
    void pass(std::chrono::seconds time) {
        clock.advance(time);
        server->refresh();
    }
    bool releases(size_t count) {
        return eventually([&] { return loader->entries().size() >= count; });
    }

    rtc::DrivenClock clock;
    TestApplication server{"Server",
                           {{"Rooms.EvictorSize", "5"}, {"Rooms.CacheTimeout", "60"}, {"Rooms.ValidTimeout", "300"}}};
    const Handle<Loader> loader = makeHandle<Loader>();
    const Handle<ObjectEvictor> evictor = server->createEvictor("Rooms", loader);
};

} // namespace

TEST_F(Evictors, LoadAServerOnceAndReleaseItInTheEnd) {
    const Handle<Adapter> adapter = server.serve("Main", "echo", makeHandle<Echo>());
    adapter->addServerLocator("room", evictor, false);
    TestApplication client("Client");
    const auto answerOf = [&](const char* path) {
        return whoAnswers(client->createAgent(adapter->getObjectIdText(path, ""), false));
    };
    EXPECT_FALSE(evictor->find(ObjectId("room/a")));
    EXPECT_EQ(answerOf("room/a"), "a1");
    EXPECT_EQ(answerOf("room/upstairs/a"), "a2");
    EXPECT_EQ(whoAnswers(server->createAgent("room/a@Server.Main", false)), "a1");
    EXPECT_EQ(answerOf("room/missing"), "server-error:object not found");
    EXPECT_TRUE(evictor->find(ObjectId("room/a")));

    pass(2s);
    StrStrMap figures;
    server->getStatistics({"Rooms.CacheObjects", "Rooms.CacheMatch", "Rooms.CacheMismatch", "Rooms.LocateFailed"},
                          figures);
    EXPECT_EQ(figures, (StrStrMap{{"Rooms.CacheObjects", "2"},
                                  {"Rooms.CacheMatch", "1"},
                                  {"Rooms.CacheMismatch", "2"},
                                  {"Rooms.LocateFailed", "1"}}));

    evictor->evict(ObjectId("room/missing"));
    evictor->evict(ObjectId("room/a@Anywhere"));
    EXPECT_EQ(answerOf("room/a"), "a4");
    server.stop();
    EXPECT_THAT(loader->entries(), ElementsAre("room/a", "room/upstairs/a", "room/a"));
    EXPECT_FALSE(server->createEvictor("Late", loader));
}

TEST_F(Evictors, KeepAServerThatIsLocatedWhileItIsJudgedIdle) {
    loader->whileJudging = [this] { locate("a"); };
    const Handle<ObjectServer> kept = locate("a");
    locate("b");
    pass(180s);
    ASSERT_TRUE(releases(1));
    EXPECT_EQ(evictor->find(ObjectId("room/a")), kept);
}

TEST_F(Evictors, DropWhatIsIdleOrInvalid) {
    const support::ExpectedExceptions expected;
    for (const char* identity : {"faulty", "busy", "idle", "used", "invalid"})
        locate(identity);
    pass(179s);
    EXPECT_THAT(loader->entries(), IsEmpty());
    locate("used");
    locate("invalid");

    pass(1s);
    ASSERT_TRUE(releases(1));
    EXPECT_THAT(loader->entries(), ElementsAre("room/idle"));
    pass(120s);
    ASSERT_TRUE(releases(2));
    EXPECT_THAT(loader->entries(), ElementsAre("room/idle", "room/invalid"));
}

TEST_F(Evictors, KeepToTheirSizeAsFarAsTheLoaderLetsThem) {
    pass(2s);
    loader->yielding = false;
    for (int i = 0; i < 1003; ++i)
        locate(String(i));
    server->refresh();
    EXPECT_THAT(loader->entries(), IsEmpty());

    loader->yielding = true;
    ASSERT_TRUE(releases(3));
    server->refresh();
    EXPECT_EQ(loader->entries().size(), 3u);
}

TEST_F(Evictors, ReleaseAServerThatIsLoadedInVain) {
    Handle<ObjectServer> winner;
    loader->whileLoading = [&] { winner = locate("twice"); };
    const Handle<ObjectServer> found = locate("twice");
    EXPECT_EQ(found, winner);
    EXPECT_THAT(loader->entries(), ElementsAre("room/twice"));

    EXPECT_FALSE(server->createEvictor("Rooms", loader));
    loader->whileLoading = [&] { evictor->close(); };
    EXPECT_FALSE(locate("late"));
    EXPECT_FALSE(locate("later"));
    EXPECT_THAT(loader->entries(), ElementsAre("room/twice", "room/twice", "room/late"));
    EXPECT_TRUE(server->createEvictor("Rooms", loader));
}
