#include "tests/rtc/Common/runtime/Echo.h"
#include "tests/rtc/Common/support/WordProxy.h"

using namespace Demo;
using testing::ElementsAre;

namespace {

/// Keeps the texts that it is given, and hands them to another dispatcher if it has one.
struct Wire final : TextSender, Diary {
    void sendRequest(long long tid, const String& text, const StrStrMap& params) override {
        proxyParams = params;
        lastTid = tid;
        send(text);
    }
    void sendReply(long long, const String& text, const Handle<Shared>&) override { send(text); }
    void send(const String& text) {
        add(text);
        if (peer && !deliver(*peer, text))
            throw Exception("unreadable:" + text);
    }

    static bool deliver(TextDispatcher& dispatcher, const String& text) {
        long long tid = 0;
        bool isRequest = false;
        Handle<IputStream> stream;
        if (!dispatcher.decodeText(text, tid, isRequest, stream))
            return false;
        if (isRequest)
            dispatcher.onRecvRequest(tid, stream, {{"host", "the transport's"}}, nullptr);
        else
            dispatcher.onRecvReply(tid, stream);
        return true;
    }

    Handle<TextDispatcher> peer;
    StrStrMap proxyParams;
    std::atomic<long long> lastTid = 0;
};

struct Doorman final : TextChecker {
    bool checkPermission(const String&, const StrStrMap& params, const String&) override {
        return !params.contains("banned");
    }
};

Handle<TextDispatcher> createBridge(TestApplication& application, int form, const Handle<Wire>& wire) {
    Handle<TextDispatcher> dispatcher = application->createDispatcher("Bridge", form, wire);
    EXPECT_TRUE(dispatcher->addProxy(makeHandle<support::WordProxy>()));
    return dispatcher;
}

struct EitherForm : testing::TestWithParam<StreamType> {};

struct Dispatchers : testing::Test {
    std::string replyTo(const String& request) {
        const size_t before = wire->entries().size();
        EXPECT_TRUE(Wire::deliver(*dispatcher, request));
        return eventually([&] { return wire->entries().size() > before; }) ? wire->entries().back() : "";
    }
    Handle<Ending> beginCall() {
        Handle<Ending> ending = makeHandle<Ending>();
        agent.echo_begin(ending, "hi");
        return ending;
    }
    std::string counts(const String& prefix) {
        clock.advance(2s);
        application->refresh();
        const auto count = [&](const char* kind) { return application.statistic(prefix + kind).str(); };
        return count("SuccessCalls") + " done, " + count("FailedCalls") + " failed, " + count("WaitCalls") + " waiting";
    }

    rtc::DrivenClock clock;
    TestApplication application{"App"};
    const Handle<Wire> wire = makeHandle<Wire>();
    const Handle<TextDispatcher> dispatcher = createBridge(application, StreamJson, wire);
    const EchoAgent agent = dispatcher->createAgent("far");
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Text, EitherForm, testing::Values(StreamXml, StreamJson));

TEST_P(EitherForm, CarriesABinaryCallThroughTextAndBack) {
    TestApplication client("Client"), near("Near", {{"Bridge.ServerName", "Gate"}, {"Bridge.AdapterName", "Door"}}),
        far("Far");
    far.serve("Main", "echo", makeHandle<Echo>());
    const Handle<Wire> there = makeHandle<Wire>(), back = makeHandle<Wire>();
    back->peer = createBridge(near, GetParam(), there);
    there->peer = createBridge(far, GetParam(), back);

    const EchoAgent agent = client->createAgent("echo@Far.Main", false);
    const Handle<ObjectAgent> gate = client->createAgent("Gate:" + near.statistic("Door.Endpoints"), false);
    agent->setRouter(gate);
    String answer;
    EXPECT_TRUE(agent.echo("<a \"b\"> & c/d", answer)) << getLastReason();
    EXPECT_EQ(answer, "<a \"b\"> & c/d");
    EXPECT_TRUE(agent.param("account", answer, CallParams::create({{"account", "ann"}})));
    EXPECT_EQ(answer, "ann");
    EXPECT_FALSE(agent.refuse("not today"));
    EXPECT_EQ(getLastReason(), "not today");
    EXPECT_FALSE(agent.fail("broken"));
    EXPECT_EQ(getLastReason(), "broken");
    EXPECT_EQ(whoAnswers(gate), "server-error:cmd not found");
}

TEST_F(Dispatchers, AnswerEveryRequestOnce) {
    const Handle<Adapter> adapter = application.serve("Main", "echo", makeHandle<Echo>());
    dispatcher->setChecker(makeHandle<Doorman>());
    const auto request = [](const char* method, const char* rest) {
        return String(R"("oid":"echo@App.Main","cmd":")") + method + ".Echo.Demo\"," + rest;
    };
    const auto refusal = [](const char* why) { return String(R"({"tid":7,"exception":"proxy-error:)") + why + "\"}"; };
    const std::pair<String, String> cases[] = {
        {request("refuse", R"("text":"no")"), R"({"ret":false,"tid":7,"reason":"no"})"},
        {request("echo", R"("text":"hi")"), R"({"ret":true,"tid":7,"answer":"hi"})"},
        {request("param", R"("text":"host","params":{"host":"forged"})"),
         R"({"ret":true,"tid":7,"answer":"the transport's"})"},
        {R"("cmd":"echo.Echo.Demo","text":"hi","version":9,"oid":")" + adapter->getObjectIdText("echo", "") + "\"",
         R"({"ret":true,"tid":7,"answer":"hi"})"},
        {request("fail", R"("text":"broken")"), R"({"tid":7,"exception":"broken"})"},
        // An agent learns no versions from a server of its own application, and so asks again in vain.
        {request("echo", R"("text":"hi","version":9)"), refusal("vers error")},
        {request("echo", R"("text":"hi","params":{"banned":"1"})"), refusal("permission denied")},
        {request("echo", R"("other":1)"), refusal("invalid cmd")},
        {R"("cmd":"echo")", refusal("need oid")},
        {R"("cmd":"echo","oid":"echo")", refusal("invalid cmd")},
        {R"("cmd":"echo.Other.Demo","oid":"echo")", refusal("proxy not found")},
        {R"("cmd":"echo.Echo.Demo","oid":"/")", refusal("invalid oid")},
    };
    for (const auto& [members, reply] : cases)
        EXPECT_EQ(replyTo("{\"tid\":7," + members + "}"), reply.str()) << members;
    EXPECT_EQ(wire->entries().size(), std::size(cases));
    EXPECT_EQ(counts("Bridge.TextIn"), "4 done, 8 failed, 0 waiting");

    EXPECT_FALSE(Wire::deliver(*dispatcher, R"({"cmd":"echo.Echo.Demo"})"));
    EXPECT_FALSE(Wire::deliver(*dispatcher, R"({"tid":7)"));
}

TEST_F(Dispatchers, WriteARequestWithTheParametersThatConcernThePeer) {
    agent->setParams(CallParams::create({{"a", "agent's"}, {"b", "agent's"}, {"Proxy.Via", "north"}}));
    agent.echo_begin(nullptr, "hi", CallParams::create({{"b", "call's"}, {"id", "x"}, {"__magic", "y"}}));
    EXPECT_THAT(wire->entries(),
                ElementsAre(R"({"cmd":"echo.Echo.Demo","oid":"far","tid":)" + std::to_string(wire->lastTid) +
                            R"(,"text":"hi","params":{"a":"agent's","b":"call's"}})"));
    EXPECT_EQ(wire->proxyParams, (StrStrMap{{"Proxy.Via", "north"}}));
}

TEST_F(Dispatchers, EndEachCallOnce) {
    const auto reply = [&](const char* members) {
        return
            [this, members] { Wire::deliver(*dispatcher, "{\"tid\":" + String(wire->lastTid.load()) + members + "}"); };
    };
    const std::pair<std::function<void()>, const char*> cases[] = {
        {reply(R"(,"ret":true,"answer":"ho")"), ""},
        {reply(R"(,"exception":"broken")"), "broken"},
        {reply(""), "inner error"},
        {[&] { dispatcher->onRecvReplyFailed(wire->lastTid, "gone"); }, "server-error:proxy-error:gone"},
        {[&] { clock.advance(180s); }, "server-error:proxy-error:timeout"},
    };
    for (const auto& [happen, reason] : cases) {
        const Handle<Ending> ending = beginCall();
        happen();
        ASSERT_TRUE(ending->wait());
        reply(R"(,"exception":"too late")")();
        EXPECT_EQ(ending->reason, reason);
    }
    EXPECT_FALSE(agent.unserved());
    EXPECT_EQ(getLastReason(), "server-error:proxy-error:invalid cmd");

    agent->setTimeout(0);
    const Handle<Ending> patient = beginCall();
    clock.advance(24h);
    application->refresh();
    EXPECT_EQ(counts("Bridge.TextOut"), "3 done, 3 failed, 1 waiting");

    EXPECT_FALSE(dispatcher->addProxy(makeHandle<support::WordProxy>()));
    EXPECT_FALSE(application->createDispatcher("Bridge", StreamXml, wire));
    dispatcher->close();
    ASSERT_TRUE(patient->wait());
    EXPECT_EQ(patient->reason, "server-error:proxy-error:terminated");
    EXPECT_EQ(whoAnswers(agent), "server-error:proxy-error:terminated");
    EXPECT_TRUE(application->createDispatcher("Bridge", StreamXml, wire));
}

TEST_F(Dispatchers, DoNotKeepAProcessorWaitingWhenTheApplicationGoes) {
    Diary answers;
    const auto askTwice = [&](int, const Handle<IputStream>&) {
        answers.add(whoAnswers(agent));
        answers.add(whoAnswers(agent));
    };
    agent.unserved_begin(makeAsync(askTwice));
    ASSERT_TRUE(eventually([&] { return wire->entries().size() == 1; }));
    application.stop();
    EXPECT_EQ(answers.entries(), std::vector<std::string>(2, "server-error:proxy-error:terminated"));
}
