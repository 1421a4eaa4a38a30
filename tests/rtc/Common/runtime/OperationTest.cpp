#include "tests/rtc/Common/runtime/Echo.h"

using namespace Demo;
using namespace std::string_literals;

namespace {

struct Stamp {
    static constexpr bool Versioned = true;
    short value = 7;
    auto fields() { return std::tie(value); }
};

struct TwoVersions : PlainWire {
    static constexpr short HighestVersion = 1;
};

#define POST_OPERATIONS(OP) OP(post, (Stamp stamp, bool express), (short price), TwoVersions)
COMMON_INTERFACE(Post, Demo, POST_OPERATIONS);

/// A peer that answers with the given codes and bytes, and keeps the requests.
struct Script final : RequestReceiver {
    void request(const Handle<ServerCall>& call, const String& command, const Stream& params) override {
        EXPECT_EQ(command, "post.Post.Demo");
        requests.push_back(params.toString().str());
        const auto [result, bytes] = answers.at(requests.size() - 1);
        const Handle<OputStream> reply = OputStream::create(0);
        for (const unsigned char byte : bytes)
            reply->write(byte);
        call->cmdResult(result, reply);
    }

    std::vector<std::pair<int, std::string>> answers;
    std::vector<std::string> requests;
};

struct Operations : testing::Test {
    TestApplication server{"Server"};
    TestApplication client{"Client"};
    const Handle<Adapter> adapter = server.serve("Main", "echo", makeHandle<Echo>());
};

} // namespace

TEST_F(Operations, AgreeOnAVersion) {
    const std::string newest = "\0\0\1\0\1\0\0\0\7\1"s, older = "\0\0\1\0\0\0\0\0\7\1"s;
    const std::pair done(0, "\1\0\x2a"s), onlyOlder(0x10000, "\0\1\0\0"s);
    const struct {
        const char* name;
        std::vector<std::pair<int, std::string>> answers;
        std::vector<std::string> requests;
        std::string failure;
    } cases[] = {
        {"the newest", {{1, done.second}}, {newest}, ""},
        {"an older one", {onlyOlder, done}, {newest, older}, ""},
        {"without the record", {{0x10000, "\0\2\0\0\xff\xff"s}, done}, {newest, "\0\0\1\0\0\1"s}, ""},
        {"none", {{0x10000, "\0\1\x80\0"s}}, {newest}, "agent-error:vers error"},
        {"never content", {onlyOlder, onlyOlder, onlyOlder}, {newest, older, older}, "agent-error:vers error"},
        {"an unknown one", {{2, done.second}}, {newest}, "agent-error:vers error"},
    };
    for (const auto& c : cases) {
        for (const bool synchronous : {true, false}) {
            SCOPED_TRACE(c.name + (synchronous ? ", waiting"s : ""s));
            const Handle<Script> script = makeHandle<Script>();
            script->answers = c.answers;
            adapter->setRequestReceiver(script);
            const PostAgent agent = client->createAgent(adapter->getObjectIdText("post", ""), false);

            short price = 0;
            std::string failure;
            std::atomic<bool> ended = synchronous;
            const auto onAnswer = [&](int result, const Handle<IputStream>& reply) {
                failure = PostAgent::post_end(result, reply, price) ? "" : getLastReason().str();
                ended = true;
            };
            if (synchronous)
                failure = agent.post({}, true, price) ? "" : getLastReason().str();
            else
                agent.post_begin(makeAsync(onAnswer), {}, true);
            ASSERT_TRUE(eventually([&] { return ended.load(); }));

            EXPECT_EQ(failure, c.failure);
            EXPECT_EQ(price, c.failure.empty() ? 42 : 0);
            EXPECT_EQ(script->requests, c.requests);
        }
    }
}

TEST_F(Operations, AServerAnswersOnlyWhatItUnderstands) {
    struct Both final : Serves<EchoServer, PostServer> {
        bool post(const Handle<ServerCall>&, const Stamp& stamp, const bool&, short& price) override {
            price = stamp.value;
            return true;
        }
    };
    struct Answer final : ResultReceiver {
        void onResult(const Handle<ServerCall>&, int code, const Stream& reply) override {
            bytes = reply.toString().str();
            result = code;
        }
        std::atomic<int> result = -1;
        std::string bytes;
    };
    adapter->addServer("post", makeHandle<Both>(), false);

    const std::string served = "\0\0\1\0\1\0\0\0\0"s;
    const std::tuple<std::string, int, std::string> cases[] = {
        {"\0\0\1\0\1\0\0\0\7\1"s, 1, "\0\1\0\7\0\0\0\0"s},
        {"\0\0\1\0\2"s, 0x10000, served},
        {"\0\0\0"s, 0x10000, served},
        {"\0\0\1\0\0\0\0\0\7"s, 0x60000, "read stream failed"},
        {"\0\0\1\0\0\0\1\0\7\1"s, 0x60000, "invalid stream"},
    };
    for (const auto& [request, result, ending] : cases) {
        const Handle<Answer> answer = makeHandle<Answer>();
        adapter->processRequest("post.Post.Demo", Stream(String(request)), CallParams::create({{"id", "post"}}),
                                answer);
        ASSERT_TRUE(eventually([&] { return answer->result != -1; }));
        EXPECT_EQ(answer->result, result);
        EXPECT_THAT(answer->bytes, testing::EndsWith(ending));
    }
}

TEST(Agent, WithoutAnObjectFailsAtOnce) {
    const EchoAgent empty;
    EXPECT_EQ(whoAnswers(empty), "null pointer");
    const Handle<Ending> ending = makeHandle<Ending>();
    empty.hold_begin(ending);
    EXPECT_EQ(ending->reason, "null pointer");
    EXPECT_THAT([&] { empty->setTimeout(6); }, testing::ThrowsMessage<Exception>("null agent"));
}
