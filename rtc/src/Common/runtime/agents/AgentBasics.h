#pragma once

#include "Common/CallParams.h"
#include "Common/Result.h"
#include "Common/Sync.h"

#include <algorithm>
#include <climits>

// What every kind of object agent does alike.
namespace Common {

/// The milliseconds that `ObjectAgent::setTimeout` stands for.
constexpr unsigned agentTimeout(int seconds) {
    return seconds == 0 ? 0 : std::clamp(seconds, 6, INT_MAX / 1000) * 1000;
}

/// The call's own parameters over the agent's; either may be missing.
inline StrStrMap mergeParams(Handle<CallParams> agents, const Handle<CallParams>& own) {
    StrStrMap merged;
    if (agents)
        agents->getParams(merged);
    if (own)
        own->getParams(merged);
    return merged;
}

/// The completion of a synchronous call.
class SyncAgentCall final : public AgentAsync {
public:
    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        _reply = reply;
        _result = result;
        _done.set();
    }

    /// Throws when the result is a failure.
    int wait(Handle<IputStream>& reply) {
        _done.wait();
        reply = _reply;
        return checkResult(_result, reply);
    }

private:
    Event _done;
    int _result = -1;
    Handle<IputStream> _reply;
};

} // namespace Common
