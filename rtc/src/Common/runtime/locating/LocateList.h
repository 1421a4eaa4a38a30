#pragma once

#include "Common/CallParams.h"
#include "Common/Result.h"
#include "rtc/src/Common/runtime/agents/EndpointList.h"

#include <mutex>
#include <vector>

namespace Common {

class LocateManagerI;

/// What the lists that a locator fills have in common: one locate is under way at a time, calls wait for its answer,
/// and the locator is asked no more than once in 12 seconds, or three times more when servers say that it is wrong.
class LocateList : public EndpointList, public AgentAsync {
public:
    void onCallSuccess() override;
    bool waitLocate(const Handle<AgentCallI>& call) override;
    std::optional<String> failure() const override;

    unsigned lastUseTicks() const { return _lastUseTicks; }

protected:
    static constexpr unsigned MinLocateInterval = 12'000;

    LocateList(const Handle<LocateManagerI>& manager, const String& key);

    /// Notes the use, and locates when the last answer is `maxAge` old. True when the answer is younger and stands.
    bool isFreshElseLocate(unsigned maxAge);
    /// For a call that found the object gone: locates out of turn if it may, else tries what is known.
    bool relocate(const Handle<AgentCallI>& call, bool expired);
    unsigned sinceLastLocate() const;
    void setFailure(const String& reason);

    /// Starts the locate call, with this list as its completion.
    virtual void ask(const Handle<CallParams>& credentials, bool force) = 0;
    /// Takes the answer in; throws when there is none.
    virtual void takeAnswer(int result, const Handle<IputStream>& reply) = 0;

    const Handle<LocateManagerI> _manager;
    const String _key;

private:
    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override;

    bool locate(std::unique_lock<std::mutex> lock, const Handle<AgentCallI>& waiting);
    bool mayLocate();

    std::atomic<unsigned> _lastUseTicks;
    std::atomic<unsigned> _lastLocateTicks;

    mutable std::mutex _mutex;
    bool _waitLocate = false;
    bool _force = false;
    int _forcedCount = 0;
    std::optional<String> _failure;
    std::vector<Handle<AgentCallI>> _parked;
};

} // namespace Common
