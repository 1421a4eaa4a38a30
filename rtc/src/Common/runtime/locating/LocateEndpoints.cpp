#include "rtc/src/Common/runtime/locating/LocateEndpoints.h"

#include "Common/FrameworkAgents.h"
#include "Common/Log.h"
#include "rtc/src/Common/runtime/agents/ResolvedEndpoints.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"

#include <numeric>

namespace Common {

LocateEndpoints::LocateEndpoints(const Handle<LocateManagerI>& manager, const String& key, bool shared)
    : LocateList(manager, key), _endpoints(makeHandle<ResolvedEndpoints>(manager->connections(), shared)) {}

void LocateEndpoints::checkLocate() {
    isFreshElseLocate(_manager->locatorTimeout());
}

bool LocateEndpoints::connect(const Handle<AgentCallI>& call) {
    return _endpoints->connect(call);
}

bool LocateEndpoints::onReplicaRefused(const Handle<AgentCallI>& call, bool expired) {
    return sinceLastLocate() >= MinLocateInterval ? relocate(call, expired) : !expired && place(call);
}

bool LocateEndpoints::onAdapterNotActivated(const Handle<AgentCallI>& call, bool expired) {
    return relocate(call, expired);
}

String LocateEndpoints::Answer::toString() const {
    String text = String(span) + ":";
    for (size_t i = 0; i < std::min(endpoints.size(), adapters.size()); ++i)
        text += adapters[i] + "->" + endpoints[i];
    return text;
}

void LocateEndpoints::take(const char* operation, bool found, const Answer& answer, const String& logText) {
    const String who = String("LocatorAgent::") + operation;
    if (found) {
        log(LogDebug, "Common", who + " success:" + _key + ":" + logText);
        _endpoints->setEndpoints(answer.endpoints, answer.adapters, answer.span);
    } else {
        const String reason = getLastReason();
        setFailure(reason);
        log(LogWarning, "Common", who + " failed:" + _key + ":" + reason);
        _endpoints->setEndpoints({}, 1);
    }
}

void LocateAdapterI::ask(const Handle<CallParams>& credentials, bool) {
    LocatorAgent(_manager->locator()).locateAdapter_begin(this, _key, credentials);
}

void LocateAdapterI::takeAnswer(int result, const Handle<IputStream>& reply) {
    Answer answer;
    const bool found = LocatorAgent::locateAdapter_end(result, reply, answer.endpoints, answer.span);
    answer.adapters.assign(answer.endpoints.size(), _key == "$" ? String() : _key);
    take("locateAdapter", found, answer, std::accumulate(answer.endpoints.begin(), answer.endpoints.end(), String()));
}

void LocateCategoryI::ask(const Handle<CallParams>& credentials, bool) {
    LocatorAgent(_manager->locator()).locateCategory_begin(this, _key, credentials);
}

void LocateCategoryI::takeAnswer(int result, const Handle<IputStream>& reply) {
    Answer answer;
    const bool found = LocatorAgent::locateCategory_end(result, reply, answer.endpoints, answer.adapters, answer.span);
    take("locateCategory", found, answer, answer.toString());
}

void LocateObjectI::ask(const Handle<CallParams>& credentials, bool) {
    LocatorAgent(_manager->locatorFor({_key})).locateObject_begin(this, _key, credentials);
}

void LocateObjectI::takeAnswer(int result, const Handle<IputStream>& reply) {
    Answer answer;
    const bool found = LocatorAgent::locateObject_end(result, reply, answer.endpoints, answer.adapters, answer.span);
    take("locateObject", found, answer, answer.toString());
}

} // namespace Common
