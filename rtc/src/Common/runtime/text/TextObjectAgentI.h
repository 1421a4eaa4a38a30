#pragma once

#include "Common/ObjectAgent.h"

#include <atomic>

namespace Common {

class TextDispatcherI;

/// The agent whose calls go out as texts. What concerns connections is logged as not supported.
class TextObjectAgentI final : public ObjectAgent {
public:
    TextObjectAgentI(const Handle<TextDispatcherI>& dispatcher, const String& objectId, int timeout);

    void setTimeout(int seconds) override;
    void setParams(const Handle<CallParams>& params) override { _params = params; }
    unsigned getLastTicks() override { return _lastCallTicks; }
    Handle<VerList> getVerList(const String&) override { return nullptr; }
    int callSync(const String& command, const Handle<OputStream>& request, Handle<IputStream>& reply,
                 const Handle<CallParams>& params) override;
    void callAsync(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
                   const Handle<CallParams>& params, const Handle<Shared>& userData) override;

    Handle<Connection> getConnection() override;
    void setNetworkErrorRetry(int) override { unsupported("setNetworkErrorRetry"); }
    void setRqstRandom(bool) override { unsupported("setRqstRandom"); }
    void setUrgent(bool) override { unsupported("setUrgent"); }
    void setConnCache(bool) override { unsupported("setConnCache"); }
    void cancelRqsts() override { unsupported("cancelRqsts"); }
    bool setRouter(const Handle<ObjectAgent>&) override;
    void setAgentListener(const Handle<AgentListener>&) override { unsupported("setAgentListener"); }

private:
    void unsupported(const char* operation) const;

    const Handle<TextDispatcherI> _dispatcher;
    const String _objectId;
    std::atomic<int> _timeout;
    std::atomic<unsigned> _lastCallTicks;
    Handle<CallParams> _params;
};

} // namespace Common
