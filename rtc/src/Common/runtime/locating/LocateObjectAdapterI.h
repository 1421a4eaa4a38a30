#pragma once

#include "rtc/src/Common/runtime/locating/LocateList.h"

namespace Common {

class ObjectAgent;

/// For an object whose category has a locator of its own: that one names the adapter, and the calls go through the
/// list of the adapter's endpoints.
class LocateObjectAdapterI final : public LocateList {
public:
    LocateObjectAdapterI(const Handle<LocateManagerI>& manager, const Handle<ObjectAgent>& objectLocator,
                         const String& path, bool cached);

    void checkLocate() override;
    void onCallSuccess() override;
    bool connect(const Handle<AgentCallI>& call) override;
    bool onReplicaRefused(const Handle<AgentCallI>& call, bool expired) override;
    bool onAdapterNotActivated(const Handle<AgentCallI>& call, bool expired) override;
    bool onRelocate(const Handle<AgentCallI>& call, bool expired) override { return relocate(call, expired); }

private:
    using Retry = bool (EndpointList::*)(const Handle<AgentCallI>&, bool);

    void ask(const Handle<CallParams>& credentials, bool force) override;
    void takeAnswer(int result, const Handle<IputStream>& reply) override;
    bool retryInnerFirst(Retry retry, const Handle<AgentCallI>& call, bool expired);
    void setInner(const Handle<EndpointList>& inner);

    const Handle<ObjectAgent> _objectLocator;
    const bool _cached;

    std::mutex _innerMutex; ///< for changing it; a handle can be copied without
    Handle<EndpointList> _inner;
};

} // namespace Common
