#include "tests/rtc/external/services/Wire.h"

#include "Common/ObjectAgent.h"

#include <future>

using namespace Common;

struct Wire::Script final : RequestReceiver {
    explicit Script(std::deque<Reply> replies) : replies(std::move(replies)) {}

    void request(const Handle<ServerCall>& call, const String& command, const Stream& params) override {
        const std::lock_guard lock(mutex);
        requests.emplace_back(command.str(), params.view().substr(1));
        if (replies.empty())
            return call->throwException(Exception("one request too many"));
        const Handle<OputStream> reply = OputStream::create();
        for (const unsigned char byte : replies.front().bytes)
            reply->write(byte);
        call->cmdResult(replies.front().result, reply);
        replies.pop_front();
    }

    std::mutex mutex;
    std::deque<Reply> replies;
    Requests requests;
};

Wire::Wire() : _adapter(_server->createAdapter("Main", true)) {
    EXPECT_TRUE(_adapter->activate(0));
}

Handle<ObjectAgent> Wire::agentAnswered(std::deque<Reply> replies) {
    _script = makeHandle<Script>(std::move(replies));
    _adapter->setRequestReceiver(_script);
    return _client->createAgent(_adapter->getObjectIdText("scripted", ""), false);
}

Wire::Requests Wire::requests() const {
    const std::lock_guard lock(_script->mutex);
    return _script->requests;
}

Wire::Reply Wire::ask(const Handle<ObjectServer>& server, const std::string& command, const std::string& bytes) {
    struct Answer final : ResultReceiver {
        void onResult(const Handle<ServerCall>&, int result, const Stream& reply) override {
            constexpr int EmptyReason = 4;
            promise.set_value({result, std::string(reply.view().substr(1, reply.size() - 1 - EmptyReason))});
        }
        std::promise<Reply> promise;
    };
    const auto answer = makeHandle<Answer>();
    auto future = answer->promise.get_future();
    _adapter->addServer("served", server, false);
    _adapter->processRequest(command, Stream('\0' + bytes), CallParams::create({{"id", "served"}}), answer);
    const Reply reply = future.get();
    _adapter->removeServer("served");
    return reply;
}
