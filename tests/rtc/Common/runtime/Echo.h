#pragma once

#include "Common/Interface.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/support/TestApplication.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

#include <mutex>

namespace Demo {

using namespace Common;
using namespace std::chrono_literals;
using support::eventually;
using support::TestApplication;
using testing::StartsWith;

#define ECHO_OPERATIONS(OP)                                                                                            \
    OP(echo, (String text), (String answer))                                                                           \
    OP(param, (String key), (String value))                                                                            \
    OP(refuse, (String reason), ())                                                                                    \
    OP(fail, (String reason), ())                                                                                      \
    OP(hold, (), ())                                                                                                   \
    OP(unserved, (), ())
COMMON_INTERFACE(Echo, Demo, ECHO_OPERATIONS);

/// Echoes with its name in front.
class Echo : public EchoServer {
public:
    explicit Echo(const String& name = {}) : _name(name) {}

    bool echo(const Handle<ServerCall>&, const String& text, String& answer) override {
        ++echoes;
        answer = _name + text;
        return true;
    }
    bool param(const Handle<ServerCall>& call, const String& key, String& value) override {
        return call->getParams()->getParam(key, value);
    }
    bool refuse(const Handle<ServerCall>& call, const String& reason) override {
        call->setReason(reason);
        return false;
    }
    bool fail(const Handle<ServerCall>&, const String& reason) override { throw Exception(reason); }

    void hold_begin(const Handle<ServerCall>& call) override {
        std::lock_guard lock(_mutex);
        _held.push_back(call);
    }
    size_t held() {
        std::lock_guard lock(_mutex);
        return _held.size();
    }
    void answerHeld() {
        std::unique_lock lock(_mutex);
        const auto held = std::exchange(_held, {});
        lock.unlock();
        for (const Handle<ServerCall>& call : held)
            hold_end(call, true);
    }

    std::atomic<int> echoes = 0;

private:
    const String _name;
    std::mutex _mutex;
    std::vector<Handle<ServerCall>> _held;
};

/// The answer to an echo of nothing, which is the server's name, or else why there is none.
inline std::string whoAnswers(const EchoAgent& agent) {
    String answer;
    return agent.echo("", answer) ? answer.str() : getLastReason().str();
}

/// Texts that several threads add to.
class Diary {
public:
    void add(const String& entry) {
        std::lock_guard lock(_mutex);
        _entries.push_back(entry.str());
    }
    std::vector<std::string> entries() {
        std::lock_guard lock(_mutex);
        return _entries;
    }

private:
    std::mutex _mutex;
    std::vector<std::string> _entries;
};

/// Keeps how a call ended.
struct Ending final : AgentAsync {
    void cmdResult(int code, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        result = code;
        if (isFailure(code))
            reason = decodeFailure(reply).reason().str();
        ++count;
    }
    [[nodiscard]] bool wait(const std::function<void()>& meanwhile = {}) {
        return eventually([this] { return count > 0; }, meanwhile);
    }

    std::atomic<int> count = 0;
    int result = -1;
    std::string reason;
};

} // namespace Demo
