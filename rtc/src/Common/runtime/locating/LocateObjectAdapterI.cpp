#include "rtc/src/Common/runtime/locating/LocateObjectAdapterI.h"

#include "Common/FrameworkAgents.h"
#include "Common/Log.h"
#include "rtc/src/Common/runtime/agents/AgentCallI.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"

namespace Common {

LocateObjectAdapterI::LocateObjectAdapterI(const Handle<LocateManagerI>& manager,
                                           const Handle<ObjectAgent>& objectLocator, const String& path, bool cached)
    : LocateList(manager, path), _objectLocator(objectLocator), _cached(cached) {}

void LocateObjectAdapterI::checkLocate() {
    if (!isFreshElseLocate(_manager->objectCacheTimeout()))
        return;
    if (const Handle<EndpointList> inner = _inner)
        inner->checkLocate();
}

void LocateObjectAdapterI::onCallSuccess() {
    if (const Handle<EndpointList> inner = _inner)
        inner->onCallSuccess();
    LocateList::onCallSuccess();
}

bool LocateObjectAdapterI::connect(const Handle<AgentCallI>& call) {
    for (;;) {
        const Handle<EndpointList> inner = _inner;
        if (inner) {
            call->innerList = inner;
            if (inner->place(call))
                return true;
        }
        const bool adapterIsGone = inner && inner->failure();

        std::unique_lock lock(_innerMutex);
        if (_inner != inner)
            continue;
        if (!adapterIsGone)
            return false;
        _inner = nullptr;
        lock.unlock();
        return waitLocate(call);
    }
}

bool LocateObjectAdapterI::onReplicaRefused(const Handle<AgentCallI>& call, bool expired) {
    return retryInnerFirst(&EndpointList::onReplicaRefused, call, expired);
}

bool LocateObjectAdapterI::onAdapterNotActivated(const Handle<AgentCallI>& call, bool expired) {
    return retryInnerFirst(&EndpointList::onAdapterNotActivated, call, expired);
}

bool LocateObjectAdapterI::retryInnerFirst(Retry retry, const Handle<AgentCallI>& call, bool expired) {
    const Handle<EndpointList> inner = _inner;
    if (inner && inner == call->innerList && (inner.get()->*retry)(call, expired))
        return true;
    return !expired && place(call);
}

void LocateObjectAdapterI::ask(const Handle<CallParams>& credentials, bool force) {
    ObjectLocatorAgent(_objectLocator).locateObject_begin(this, _key, force, credentials);
}

void LocateObjectAdapterI::takeAnswer(int result, const Handle<IputStream>& reply) {
    String adapter;
    bool found = false;
    try {
        found = ObjectLocatorAgent::locateObject_end(result, reply, adapter) && !adapter.empty();
    } catch (const Exception& failure) {
        if (failure.reason().view().starts_with("agent-error:object-error:"))
            setFailure(failure.reason());
        throw;
    }

    if (!found) {
        const String reason = getLastReason();
        setFailure(reason);
        log(LogWarning, "Common", "ObjectLocatorAgent::locateObject failed:" + _key + ":" + reason);
        return setInner(nullptr);
    }
    log(LogDebug, "Common", "ObjectLocatorAgent::locateObject success:" + _key + ":" + adapter);
    const Handle<EndpointList> inner = _manager->getAdapterEndpointList(adapter, _cached);
    inner->checkLocate();
    setInner(inner);
}

void LocateObjectAdapterI::setInner(const Handle<EndpointList>& inner) {
    const Handle<EndpointList> previous = _inner;
    std::lock_guard lock(_innerMutex);
    _inner = inner;
}

} // namespace Common
