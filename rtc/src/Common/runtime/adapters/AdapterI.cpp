// An adapter's servers, their names, and how requests find them. Its endpoints are in AdapterListening.cpp.
#include "rtc/src/Common/runtime/adapters/AdapterI.h"

#include "Common/Application.h"
#include "Common/Log.h"
#include "Common/Result.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/EventManagerI.h"
#include "rtc/src/Common/transport/FailureFrom.h"
#include "rtc/src/Common/transport/ServerCallI.h"

#include <algorithm>

namespace Common {
namespace {

constexpr const char* NotFound = "server-error:object not found";

class ServerLocateResultI final : public ServerLocateResult {
public:
    ServerLocateResultI(const Handle<Adapter>& adapter, const Handle<ServerCallI>& call)
        : _adapter(adapter), _call(call) {}

    void onLocated(const Handle<ObjectServer>& server, bool relocate, const String& reason) override {
        if (server)
            return _call->dispatchTo(server, _adapter);
        _call->throwException(relocate ? OutcomeRelocate : OutcomeException,
                              Exception(!reason.empty() ? reason : String(NotFound)));
    }

private:
    const Handle<Adapter> _adapter;
    const Handle<ServerCallI> _call;
};

bool refuse(const char* why, const String& name) {
    log(LogError, "Common", why + name);
    return false;
}

bool isReplicaIndex(int index) {
    return index >= 0 && index <= 65'535;
}

} // namespace

AdapterI::AdapterI(const Handle<AdapterManagerI>& manager, const String& name, bool direct)
    : _manager(manager), _name(name),
      _fullName(isClient() ? manager->context().fullName : manager->context().fullName + "." + name), _direct(direct) {}

template <class T>
bool AdapterI::add(ByName<T>& table, StrSet& published, const String& name, const Handle<T>& entry, bool publish) {
    std::lock_guard lock(_serversMutex);
    if (!table.try_emplace(name, entry).second)
        return false;
    if (publish && !isClient())
        published.insert(name);
    return true;
}

template <class T>
void AdapterI::remove(ByName<T>& table, StrSet& published, const String& name) {
    typename ByName<T>::node_type removed;
    std::lock_guard lock(_serversMutex);
    removed = table.extract(name);
    published.erase(name);
}

template <class T>
Handle<T> AdapterI::find(const ByName<T>& table, const String& name) const {
    std::lock_guard lock(_serversMutex);
    const auto entry = table.find(name);
    return entry == table.end() ? nullptr : entry->second;
}

bool AdapterI::addServer(const String& identity, const Handle<ObjectServer>& server, bool publish) {
    if (identity.empty())
        return refuse("AdapterI::addServer invalid identity:", identity);
    return add(_servers, _publishedIdentities, identity, server, publish) ||
           refuse("AdapterI::addServer already exist:", identity);
}

void AdapterI::removeServer(const String& identity) {
    remove(_servers, _publishedIdentities, identity);
}

bool AdapterI::addServerLocator(const String& category, const Handle<ServerLocator>& locator, bool publish) {
    if (category.empty() || category.findFirstOf("/@:;[]", 0, -1) >= 0)
        return refuse("AdapterI::addServerLocator invalid category:", category);
    return add(_locators, _publishedCategories, category, locator, publish) ||
           refuse("AdapterI::addServerLocator already exist:", category);
}

void AdapterI::removeServerLocator(const String& category) {
    remove(_locators, _publishedCategories, category);
}

bool AdapterI::publishesAnything() const {
    std::lock_guard lock(_serversMutex);
    return !_publishedIdentities.empty() || !_publishedCategories.empty();
}

void AdapterI::close() {
    stopListening(Closed);
    _requestReceiver = nullptr;
    _dataReceiver = nullptr;

    ByName<ObjectServer> servers;
    ByName<ServerLocator> locators;
    std::lock_guard lock(_serversMutex);
    servers.swap(_servers);
    locators.swap(_locators);
    _publishedIdentities.clear();
    _publishedCategories.clear();
}

void AdapterI::onRecvRequest(const ObjectId& id, const Handle<ServerCallI>& call) {
    if (_state != Active)
        return call->throwException(OutcomeNoAdapter, Exception("server-error:adapter not activated"));

    const bool isForThis = id.adapter.empty() || id.adapter == _fullName;
    if (isForThis && id.categories.empty()) {
        if (const Handle<ObjectServer> server = find(_servers, id.identity))
            return call->dispatchTo(server, this);
    } else if (isForThis) {
        if (const Handle<ServerLocator> locator = find(_locators, id.categories.front())) {
            // In a job, where it may block without holding up the connection.
            return _manager->events()->post([self = Handle(this), locator, id, call] {
                const auto result = makeHandle<ServerLocateResultI>(self, call);
                if (const auto failure = failureFrom([&] { locator->locate(id, result); }))
                    call->throwException(OutcomeException, *failure);
            });
        }
    }

    if (const Handle<RequestReceiver> receiver = _requestReceiver)
        call->dispatchTo(receiver, this);
    else if (isForThis)
        call->throwException(OutcomeException, Exception(NotFound));
    else
        call->throwException(OutcomeNoAdapter, Exception("server-error:invalid adapter"));
}

void AdapterI::processRequest(const String& command, const Stream& params, const Handle<CallParams>& callParams,
                              const Handle<ResultReceiver>& receiver) {
    StrStrMap copied;
    if (callParams)
        callParams->getParams(copied);
    const auto call = makeHandle<ServerCallI>(_manager->events(), command, params, std::move(copied), receiver);
    if (call->answerAsBefore())
        return;

    ObjectId id;
    if (!decodeObjectId(call->objectIdText(), id))
        call->throwException(OutcomeException, Exception("server-error:invalid oid"));
    else if (_manager->context().isOtherCloud(id))
        call->throwException(OutcomeException, Exception(NotFound));
    else
        onRecvRequest(id, call);
}

void AdapterI::localCall(const ObjectId& id, const Handle<AgentAsync>& async, const String& command,
                         const Stream& params, StrStrMap callParams, const Handle<Shared>& userData) {
    const auto call =
        makeHandle<ServerCallI>(_manager->events(), command, params, std::move(callParams), async, userData);
    if (!call->answerAsBefore())
        onRecvRequest(id, call);
}

String AdapterI::getObjectIdText(const String& identity, const String& selector) {
    if (isClient() || identity.empty())
        return {};
    if (!_direct)
        return identity + "@" + _fullName;
    const EndpointVec endpoints = listeningEndpoints();
    return endpoints.empty() ? String() : identity + ":" + encodeEndpointVec(endpoints, selector);
}

String AdapterI::getObjectIdText(const ObjectId& id, const String& selector) {
    const String text = getObjectIdText(!id.identity.empty() ? encodeObjectIdPath(id) : String(), selector);
    return _direct || text.empty() ? text : text + cloudSuffix();
}

String AdapterI::getReplicaAdapterId(int index) {
    return isClient() || !isReplicaIndex(index) || (_direct && !publishesAnything()) ? String() : replicaName(index);
}

String AdapterI::getReplicaObjectIdText(int index, const String& identity) {
    if (isClient() || !isReplicaIndex(index))
        return {};
    const auto text =
        _direct ? _manager->context().config.find(_name + ".Group.Endpoints" + String(index)) : std::nullopt;
    if (!text) {
        const String adapter = getReplicaAdapterId(index);
        return adapter.empty() ? String() : identity + "@" + adapter + cloudSuffix();
    }

    EndpointVec endpoints;
    const auto isComplete = [](const Endpoint& endpoint) { return !endpoint.host.empty() && endpoint.port > 0; };
    if (!decodeEndpointVec(*text, endpoints) || !std::all_of(endpoints.begin(), endpoints.end(), isComplete))
        return {};
    return identity + ":" + encodeEndpointVec(endpoints, "group");
}

String AdapterI::getReplicaObjectIdText(int index, const ObjectId& id) {
    return getReplicaObjectIdText(index, encodeObjectIdPath(id));
}

String AdapterI::replicaName(int index) const {
    const AppContext& context = _manager->context();
    return getReplicaName(context.name, context.groupCount, index) + "." + _name;
}

String AdapterI::cloudSuffix() const {
    const String& cloudId = _manager->context().cloudId;
    return !cloudId.empty() ? "$" + cloudId : String();
}

} // namespace Common
