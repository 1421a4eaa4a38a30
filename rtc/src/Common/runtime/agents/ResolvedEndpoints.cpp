#include "rtc/src/Common/runtime/agents/ResolvedEndpoints.h"

#include "Common/Endpoint.h"
#include "Common/Thread.h"
#include "Common/Time.h"
#include "rtc/src/Common/runtime/agents/AgentCallI.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"

#include <algorithm>

namespace Common {
namespace {

constexpr unsigned AnswersHold = 1'800'000;
constexpr unsigned OldAnswersHold = 60'000;
constexpr unsigned FailureHolds = 1000;

} // namespace

ResolvedEndpoints::ResolvedEndpoints(const Handle<ConnectionManagerI>& connections, bool shared)
    : _connections(connections), _addresses(makeHandle<EndpointListI>(connections, shared)) {}

void ResolvedEndpoints::setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span) {
    const auto given = std::make_shared<const Endpoints>(Endpoints{endpoints, adapters, span});
    const Resolved known = recall(*given);
    EndpointListI::Items releasedAfterUnlock;
    std::lock_guard lock(_mutex);
    _named = known.hasNames ? given : nullptr;
    _lookupTicks = getCurTicks();
    ++_lookupId;
    releasedAfterUnlock = use(known);
    if (!known.areCurrent)
        startLookup();
}

/// What is known of the hosts, without a look-up.
ResolvedEndpoints::Resolved ResolvedEndpoints::recall(const Endpoints& given) const {
    Resolved resolved;
    const auto add = [&](size_t i, const String& text) {
        resolved.endpoints.texts.push_back(text);
        resolved.endpoints.adapters.push_back(given.adapters[i]);
    };
    resolved.endpoints.span = given.span;
    for (size_t i = 0; i < std::min(given.texts.size(), given.adapters.size()); ++i) {
        Endpoint endpoint;
        if (!decodeEndpoint(given.texts[i], endpoint) || isHostAddress(endpoint.host)) {
            add(i, given.texts[i]);
            continue;
        }
        StrSet addresses;
        resolved.areCurrent &= _connections->driver->recallHosts(endpoint.host, addresses);
        resolved.hasNames = true;
        for (const String& address : addresses) {
            endpoint.host = address;
            add(i, encodeEndpoint(endpoint));
        }
    }
    return resolved;
}

EndpointListI::Items ResolvedEndpoints::use(const Resolved& resolved) {
    const auto& [texts, adapters, span] = resolved.endpoints;
    _hasAddresses = !texts.empty();
    _answersHold = resolved.areCurrent ? AnswersHold : _hasAddresses ? OldAnswersHold : FailureHolds;
    _isLookingUp = false;
    return _addresses->setEndpoints(texts, adapters, span);
}

/// What a name server of another network has said, or has yet to say, may not hold on this one.
bool ResolvedEndpoints::isLookupDue() const {
    if (!_named)
        return false;
    const bool networkHasChanged = int(_connections->resetTicks() - _lookupTicks) > 0;
    return networkHasChanged || (!_isLookingUp && getCurTicks() - _lookupTicks >= _answersHold);
}

void ResolvedEndpoints::startLookup() {
    _lookupTicks = getCurTicks();
    _isLookingUp = createThread(0, [self = Handle(this), id = ++_lookupId, named = _named] {
        for (const String& text : named->texts) {
            StrSet addresses;
            if (Endpoint endpoint; decodeEndpoint(text, endpoint))
                self->_connections->driver->resolveHosts(endpoint.host, addresses);
        }
        self->endLookup(id, self->recall(*named));
    });
}

void ResolvedEndpoints::endLookup(unsigned id, const Resolved& resolved) {
    EndpointListI::Items releasedAfterUnlock;
    std::lock_guard lock(_mutex);
    if (id == _lookupId)
        releasedAfterUnlock = use(resolved);
}

bool ResolvedEndpoints::connect(const Handle<AgentCallI>& call) {
    std::unique_lock lock(_mutex);
    if (isLookupDue())
        startLookup();
    if (_calls.empty() && !_isPlacing && !mustWait()) {
        lock.unlock();
        return place(call);
    }
    AgentManagerI& manager = call->manager();
    _calls.push_back(call);
    lock.unlock();
    manager.lookAfter(this);
    return true;
}

/// A name that can't be resolved now may be in a second.
bool ResolvedEndpoints::place(const Handle<AgentCallI>& call) {
    return _addresses->connect(call) || (failure() && call->waitForHosts());
}

std::optional<String> ResolvedEndpoints::failure() const {
    std::lock_guard lock(_mutex);
    return _named && !_hasAddresses ? std::optional<String>("no endpoints") : std::nullopt;
}

bool ResolvedEndpoints::schd() {
    std::unique_lock lock(_mutex);
    if (isLookupDue())
        startLookup();
    if (_isPlacing)
        return true;
    _isPlacing = true;
    while (const Handle<AgentCallI> call = takeNext()) {
        lock.unlock();
        if (call->hasExpired())
            call->throwException(OutcomeTimeout, Exception("agent-error:request timeout"));
        else if (!place(call))
            call->failToPlace();
        lock.lock();
    }
    _isPlacing = false;
    return !_calls.empty();
}

/// While the others wait for the look-up, only a call whose time is up.
Handle<AgentCallI> ResolvedEndpoints::takeNext() {
    const auto next = !mustWait() ? _calls.begin()
                                  : std::find_if(_calls.begin(), _calls.end(),
                                                 [](const Handle<AgentCallI>& call) { return call->hasExpired(); });
    if (next == _calls.end())
        return nullptr;
    Handle<AgentCallI> call = std::move(*next);
    _calls.erase(next);
    return call;
}

void ResolvedEndpoints::close() {
    Calls calls;
    {
        std::lock_guard lock(_mutex);
        calls.swap(_calls);
    }
    for (const Handle<AgentCallI>& call : calls)
        call->conclude();
}

} // namespace Common
