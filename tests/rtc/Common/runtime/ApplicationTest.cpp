#include "Common/FrameworkAgents.h"
#include "Common/Net.h"
#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/support/ExpectedExceptions.h"
#include "tests/support/NoThreads.h"
#include "tests/support/TempDir.h"

using namespace Demo;
using testing::ElementsAre;

namespace {

struct Scheduler final : AppScheduler, Diary {
    bool onActivate() override { return add("activate"), willing; }
    void onDeactivate() override { add("deactivate"); }
    void onShutdown() override { add("shutdown"); }
    void onUpdateConfigs() override { ++slowPasses; }
    void onSchd() override {
        ++passes;
        throw Exception("ignored");
    }

    bool willing = true;
    std::atomic<int> passes = 0, slowPasses = 0;
};

std::string setting(Application& application, const String& key) {
    String value = "<none>";
    application.getAppConfig(key, value);
    return value.str();
}

} // namespace

TEST(Application, HasAFullNameOrIsNotMade) {
    const std::tuple<const char*, int, int, const char*> cases[] = {
        {"Client", 0, 0, "Client"},   {"Client", 0, 5, ""},       {"media", 4, 2, "media4-2"},
        {"node7", 3, 0, "node7.3-0"}, {"node", -1, 9, "node.9"},  {"node", -1, 65'536, nullptr},
        {"node", 2, 2, nullptr},      {"node", 1024, 0, nullptr}, {"../node", 0, 0, nullptr},
    };
    for (const auto& [name, count, index, fullName] : cases) {
        const Handle<Application> application = Application::create(name, {}, count, index);
        EXPECT_STREQ(application ? application->getFullName().c_str() : nullptr, fullName);
    }
}

TEST(Application, FindsTheMostParticularSetting) {
    const Handle<Application> application = Application::create("cloud.media", {{"Key", "bare"}}, 2, 1);
    EXPECT_EQ(setting(*application, "Key"), "<none>");
    for (const String prefix : {"global", "cloud", "cloud.media", "cloud.media2-1"}) {
        application->setConfig(prefix + ".Key", prefix);
        EXPECT_EQ(setting(*application, "Key"), prefix.str());
    }
    application->setConfig("cloud.media2-1.Key", "");
    EXPECT_EQ(setting(*application, "Key"), "cloud.media");
}

TEST(Application, ReadsItsFileAgainWhenItChanges) {
    rtc::DrivenClock clock;
    const support::TempDir folder;
    support::writeFile(folder / "config",
                       "# global.A = hidden\r\nnothing\r\n = 1\n global.A = x = y \r\nglobal.B=\nglobal.C=3");
    TestApplication application(Application::create("App", {{"global.C", "set"}}, 0, 0, folder / "config"));
    ASSERT_TRUE(application->activate());
    Application& app = *application;
    EXPECT_THAT((std::array{setting(app, "A"), setting(app, "B"), setting(app, "C")}), ElementsAre("x = y", "", "set"));

    support::writeFile(folder / "config", "global.NetEmulator.Udp.SendLoss = 50\n");
    clock.advance(2s);
    application->refresh();
    EXPECT_EQ(setting(app, "A"), "<none>");
    EXPECT_EQ(application->getNetDriver()->getConfig("NetEmulator.Udp.SendLoss"), "50");
}

TEST(Application, KeepsStatistics) {
    const Handle<Application> application = Application::create("App", {{"App.Network.MaxSockets", "8"}});
    application->setStatistic("Own.Count", "40");
    application->setStatistic("Own.Gone", 1);
    application->setStatistic("Own.Gone", "");
    EXPECT_EQ(application->addStatistic("Own.Count", 2), 42);

    StrStrMap found;
    application->getStatistics("Own.", found);
    application->getStatistics(StrVec{"Network.MaxSockets", "Absent"}, found);
    EXPECT_EQ(found, (StrStrMap{{"Own.Count", "42"}, {"Network.MaxSockets", "32"}}));
}

TEST(Application, TakesItsSchedulersThroughItsLife) {
    const support::ExpectedExceptions expected;
    rtc::DrivenClock clock;
    TestApplication application("App", {}, false);
    const Handle<Scheduler> early = makeHandle<Scheduler>(), late = makeHandle<Scheduler>();
    early->willing = false;
    application->addScheduler(early);
    EXPECT_FALSE(application->activate());
    early->willing = true;
    EXPECT_TRUE(application->activate());
    EXPECT_FALSE(application->activate());

    application->addScheduler(late);
    application->refresh();
    EXPECT_GE(late->passes, 5);
    EXPECT_EQ(late->slowPasses, 0);
    clock.advance(2s);
    EXPECT_TRUE(eventually([&] { return late->slowPasses == 1; }));
    application->removeScheduler(late);

    application.stop();
    EXPECT_THAT(early->entries(), ElementsAre("activate", "deactivate", "activate", "deactivate", "shutdown"));
    EXPECT_THAT(late->entries(), ElementsAre("activate"));
    EXPECT_FALSE(application->createAdapter("Main", true));
    EXPECT_FALSE(application->getNetDriver());
}

TEST(Application, IsActivatedLaterWhenTheSystemHadNoThreadForIt) {
    TestApplication application("App", {}, false);
    {
        const support::NoThreads exhausted;
        EXPECT_FALSE(application->activate());
    }
    EXPECT_TRUE(application->activate());
}

TEST(Application, UndoesAFailedActivationWhileACompletionRefreshes) {
    struct Unwilling final : AppScheduler {
        bool onActivate() override {
            const auto onAnswer = [this](int, const Handle<IputStream>&) { application->refresh(), ++refreshed; };
            EchoAgent(application->createAgent("nobody", false)).echo_begin(makeAsync(onAnswer), "");
            return false;
        }
        Application* application = nullptr;
        std::atomic<int> refreshed = 0;
    };
    const Handle<Application> application = Application::create("App");
    const Handle<Unwilling> scheduler = makeHandle<Unwilling>();
    scheduler->application = application.get();
    application->addScheduler(scheduler);
    EXPECT_FALSE(application->activate());
    EXPECT_EQ(scheduler->refreshed, 1);
}

TEST(Application, FetchesItsConfigurationAgainWhenItChangesUnderAFetch) {
    struct Server final : ConfigServerServer {
        void getConfigs_begin(const Handle<ServerCall>& call, const String&) override {
            if (fetches++ == 0)
                slow = call;
            else
                getConfigs_end(call, true, {{"Greeting", "new"}});
        }
        bool updateChanges(const Handle<ServerCall>&, const String&, const long long& known, StrSet& keys,
                           long long& version) override {
            version = 1;
            if (known == 0)
                keys = {"Server.Config"};
            else if (const Handle<ServerCall> call = std::move(slow))
                getConfigs_end(call, true, {{"Greeting", "stale"}});
            return true;
        }
        std::atomic<int> fetches = 0;
        Handle<ServerCall> slow;
    };
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    const support::TempDir folder;
    std::filesystem::current_path(folder.path());
    TestApplication home("Home");
    const String id = home.serve("Main", "Config", makeHandle<Server>())->getObjectIdText("Config", "");
    TestApplication application("App", {{"Config.Server", id}});
    EXPECT_TRUE(eventually([&] { return setting(*application, "Greeting") == "new"; }, [&] { clock.advance(20ms); }));
}

TEST(Application, FollowsItsConfigurationServerAndRemembersIt) {
    const support::ExpectedExceptions expected;
    struct Server final : ConfigServerServer {
        bool getConfigs(const Handle<ServerCall>&, const String& application, StrStrMap& config) override {
            config = {{"Greeting", (changed ? "welcome <back> " : "hello ") + application}, {"no name", "x"}};
            return true;
        }
        bool updateChanges(const Handle<ServerCall>&, const String&, const long long& known, StrSet& keys,
                           long long& version) override {
            version = changed;
            if (known < version)
                keys = {"Server.Config", "Room.Size.Max", "Other"};
            return true;
        }
        std::atomic<bool> changed = false;
    };
    struct Listener final : ConfigListener, Diary {
        void onConfigChanged(const String& key) override {
            add(key);
            throw Exception("costs nobody else their news");
        }
    };

    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    const support::TempDir folder;
    std::filesystem::current_path(folder.path());
    TestApplication home("Home");
    const Handle<Server> server = makeHandle<Server>();
    const StrStrMap settings{{"Config.Server", home.serve("Main", "Config", server)->getObjectIdText("Config", "")},
                             {"Greeting", "local"}};

    TestApplication application("App", settings);
    const Handle<Listener> rooms = makeHandle<Listener>(), rest = makeHandle<Listener>();
    application->addConfigListener("Room", rooms);
    application->addConfigListener("", rest);
    const auto greets = [&](const std::string& text) {
        return eventually([&] { return setting(*application, "Greeting") == text; }, [&] { clock.advance(10ms); });
    };
    ASSERT_TRUE(greets("hello App"));
    server->changed = true;
    ASSERT_TRUE(greets("welcome <back> App"));
    application.stop();
    EXPECT_THAT(rooms->entries(), ElementsAre("Room.Size.Max"));
    EXPECT_THAT(rest->entries(), ElementsAre("Other"));

    EXPECT_EQ(setting(*Application::create("App", {{"App.Config.Server", "Config"}}), "Greeting"),
              "welcome <back> App");
}

TEST(Application, UploadsItsLog) {
    struct Server final : LogServerServer, Diary {
        bool logs(const Handle<ServerCall>&, const String& source, const LogMessageMap& records) override {
            for (const auto& [stamp, record] : records) {
                if (record.module == "test")
                    add(source + ": " + record.text);
            }
            return true;
        }
    };
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    TestApplication home("Home");
    const Handle<Server> server = makeHandle<Server>();
    const String id = home.serve("Main", "Log", server)->getObjectIdText("Log", "");
    TestApplication application("App", {{"Log.Server", id}, {"Log.Level", "1"}});

    log(LogDebug, "test", "chatter");
    log(LogInfo, "test", "news");
    ASSERT_TRUE(eventually([&] { return !server->entries().empty(); }, [&] { clock.advance(10ms); }));
    EXPECT_THAT(server->entries(), ElementsAre("App: news"));
}
