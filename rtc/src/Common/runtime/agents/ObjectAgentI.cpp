#include "rtc/src/Common/runtime/agents/ObjectAgentI.h"

#include "Common/Time.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/runtime/agents/AgentBasics.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/agents/ResolvedEndpoints.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/EventManagerI.h"
#include "rtc/src/Common/transport/FailureFrom.h"

#include <algorithm>

namespace Common {
namespace {

constexpr unsigned CancelDuration = 3'600'000;

ObjectId withoutOwnCloud(ObjectId id, const String& cloudId) {
    if (id.suffix == cloudId)
        id.suffix.clear();
    return id;
}

String textToSend(ObjectId id) {
    id.endpoints.clear();
    return encodeObjectId(id);
}

} // namespace

ObjectAgentI::ObjectAgentI(const Handle<AgentManagerI>& manager, const ObjectId& id,
                           const Handle<ConnectionI>& connection)
    : _manager(manager), _id(withoutOwnCloud(id, manager->context().cloudId)), _idText(textToSend(_id)),
      _boundConnection(connection),
      _localAdapter(!id.adapter.empty() ? manager->adapters().getAdapter(id.adapter) : nullptr),
      _timeout(manager->requestTimeout()), _lastCallTicks(getCurTicks()) {}

ObjectAgentI::~ObjectAgentI() {
    _manager->removeAgent(this);
}

Handle<Connection> ObjectAgentI::getConnection() {
    return _boundConnection ? _boundConnection : _connection;
}

void ObjectAgentI::setTimeout(int seconds) {
    _timeout = agentTimeout(seconds);
}

void ObjectAgentI::setNetworkErrorRetry(int seconds) {
    _networkErrorRetry = std::clamp(seconds, 0, 60) * 1000;
}

void ObjectAgentI::changeListSetting(bool& setting, bool value) {
    Handle<EndpointList> dropped;
    std::lock_guard lock(_mutex);
    if (std::exchange(setting, value) != value)
        dropped = std::move(_endpoints);
}

void ObjectAgentI::cancelRqsts() {
    _cancelTicks = getCurTicks();
}

std::optional<unsigned> ObjectAgentI::cancelTicks() {
    const unsigned ticks = _cancelTicks;
    if (ticks == 0)
        return std::nullopt;
    if (getCurTicks() - ticks >= CancelDuration)
        _cancelTicks = 0;
    return ticks;
}

bool ObjectAgentI::setRouter(const Handle<ObjectAgent>& router) {
    if (!_id.endpoints.empty())
        return false;
    const Handle<ObjectAgentI> usable = Handle<ObjectAgentI>::dynamicCast(router);
    _router = usable;
    return bool(usable);
}

Handle<VerList> ObjectAgentI::getVerList(const String& command) {
    std::lock_guard lock(_mutex);
    const auto recorded = _versions.find(command);
    return recorded == _versions.end() ? nullptr : VerList::create(recorded->second);
}

void ObjectAgentI::setVerList(const String& command, std::vector<short> versions) {
    std::lock_guard lock(_mutex);
    _versions[command] = std::move(versions);
}

int ObjectAgentI::callSync(const String& command, const Handle<OputStream>& request, Handle<IputStream>& reply,
                           const Handle<CallParams>& params) {
    if (!_localAdapter)
        announce(command);
    const Handle<SyncAgentCall> waiter = makeHandle<SyncAgentCall>();
    call(waiter, command, request, params, {}, AgentCallI::AtOnce);
    return waiter->wait(reply);
}

void ObjectAgentI::callAsync(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
                             const Handle<CallParams>& params, const Handle<Shared>& userData) {
    announce(command);
    call(async, command, request, params, userData, AgentCallI::OnProcessor);
}

void ObjectAgentI::announce(const String& command) {
    if (const Handle<AgentListener> listener = _listener)
        listener->onSendRequest(this, command);
    _lastCallTicks = getCurTicks();
}

void ObjectAgentI::call(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
                        const Handle<CallParams>& params, const Handle<Shared>& userData,
                        AgentCallI::Delivery delivery) {
    if (_manager->events().isStopped())
        return callAsyncException(async, Exception("agent-error:application shut down"), userData);

    if (_localAdapter)
        return _localAdapter->localCall(_id, async, command, request->getStream(), callParams(params), userData);
    makeHandle<AgentCallI>(this, command, request->getStream(), params, async, userData, delivery)->start();
}

StrStrMap ObjectAgentI::callParams(const Handle<CallParams>& own) const {
    StrStrMap merged = mergeParams(_params, own);
    merged["id"] = _idText;
    if (!_localAdapter && !merged.contains("__magic"))
        merged["__magic"] = _manager->nextMagic();
    return merged;
}

Handle<EndpointList> ObjectAgentI::getEndpointList() {
    if (Handle<EndpointList> known = _endpoints)
        return known;

    std::unique_lock lock(_mutex);
    const bool shared = _connCache, random = _rqstRandom;
    lock.unlock();
    const Handle<EndpointList> made =
        _id.endpoints.empty() ? _manager->locating().getEndpointList(_id, shared) : makeOwnEndpointList(shared, random);
    lock.lock();
    if (!_endpoints)
        _endpoints = made;
    return _endpoints;
}

Handle<EndpointList> ObjectAgentI::makeOwnEndpointList(bool shared, bool random) const {
    StrVec texts;
    for (const Endpoint& endpoint : _id.endpoints)
        texts.push_back(encodeEndpoint(endpoint));
    const Handle<ResolvedEndpoints> list = makeHandle<ResolvedEndpoints>(_manager->connections(), shared);
    list->setEndpoints(texts, random ? INT_MAX : 1);
    return list;
}

void ObjectAgentI::setConnection(const Handle<ConnectionI>& connection) {
    Handle<ConnectionI> previous;
    {
        std::lock_guard lock(_mutex);
        if (_connection == connection)
            return;
        previous = _connection;
        _connection = connection;
    }
    if (const Handle<AgentListener> listener = _listener)
        guarded("AgentListener::onChangeConnection", [&] { listener->onChangeConnection(this, connection); });
}

void ObjectAgentI::dropStale() {
    Handle<EndpointList> list;
    Handle<ConnectionI> connection;
    std::lock_guard lock(_mutex);
    if (_endpoints && _endpoints->outdated)
        list = std::exchange(_endpoints, nullptr);
    if (_connection && _connection->isReleased()) {
        connection = _connection;
        _connection = nullptr;
    }
}

} // namespace Common
