#pragma once

#include "rtc/src/Common/runtime/NamedManager.h"
#include "rtc/src/Common/runtime/text/TextDispatcherI.h"

namespace Common {

class AgentManagerI;

class DispatcherManagerI final : public NamedManager<TextDispatcherI> {
public:
    explicit DispatcherManagerI(const Handle<AgentManagerI>& agents) : _agents(agents) {}

    Handle<TextDispatcher> createDispatcher(const String& name, int form, const Handle<TextSender>& sender);

    /// A deactivated application times nothing out and waits for its processors, so no call may wait for a text then.
    void activate() { _suspended = false; }
    void deactivate();
    bool isSuspended() const { return _suspended; }

    AgentManagerI& agents() const { return *_agents.get(); }

private:
    const Handle<AgentManagerI> _agents;
    std::atomic<bool> _suspended = false;
};

} // namespace Common
