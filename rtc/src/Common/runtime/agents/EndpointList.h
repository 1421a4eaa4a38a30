#pragma once

#include "Common/Handle.h"
#include "Common/String.h"

#include <atomic>
#include <optional>

namespace Common {

class AgentCallI;

/// How a call finds its way to an object. The operations that take a call return true when they have taken charge of
/// it, by sending it or by keeping it until a locator has answered; it may then be in another thread's hands already.
/// An `expired` call has used up its time and is never sent again.
class EndpointList : public virtual Shared {
public:
    /// Before each call: a list that a locator fills asks again when its knowledge is old.
    virtual void checkLocate() {}
    virtual void onCallSuccess() {}

    /// Sends the call to an endpoint that it hasn't failed on.
    virtual bool connect(const Handle<AgentCallI>& call) = 0;
    virtual bool waitLocate(const Handle<AgentCallI>&) { return false; }
    bool place(const Handle<AgentCallI>& call) { return connect(call) || waitLocate(call); }

    /// The call came back with `OutcomeRefused`, `OutcomeNoAdapter` or `OutcomeRelocate`.
    virtual bool onReplicaRefused(const Handle<AgentCallI>& call, bool expired) { return !expired && place(call); }
    virtual bool onAdapterNotActivated(const Handle<AgentCallI>&, bool /*expired*/) { return false; }
    virtual bool onRelocate(const Handle<AgentCallI>&, bool /*expired*/) { return false; }

    /// Why the locator's last answer named no endpoints, if that is so.
    virtual std::optional<String> failure() const { return std::nullopt; }

    /// Set when the locate manager's cache drops the list; the agents that hold it then ask for a new one.
    std::atomic<bool> outdated = false;
};

} // namespace Common
