#include "peers/cloud/Gate.h"

#include "peers/cloud/services/Caller.h"

using namespace Common;

namespace peers {

void Gate::add(const String& name, const Handle<ObjectServer>& server, Access access) {
    const std::lock_guard lock(_mutex);
    _objects.insert_or_assign(name, Object{server, access});
}

void Gate::setStopped(bool stopped) {
    {
        const std::lock_guard lock(_mutex);
        _stopped = stopped;
    }
    if (stopped)
        dropConnections();
}

void Gate::dropConnections() {
    std::unique_lock lock(_mutex);
    const auto connections = std::exchange(_connections, {});
    lock.unlock();
    for (const Handle<Connection>& connection : connections)
        connection->release();
}

void Gate::request(const Call& call, const String& command, const Stream&) {
    if (!admit(call->getConnection()))
        return call->getConnection()->release();
    const Handle<IputStream> params = call->getParamsStream();
    _mischief->pass(call, command, [&](const Call& passed) {
        try {
            serve(passed, command, params);
        } catch (const Exception& failure) {
            passed->throwException(failure);
        }
    });
}

bool Gate::admit(const Handle<Connection>& connection) {
    const std::lock_guard lock(_mutex);
    if (!_stopped && _connections.insert(connection).second)
        std::erase_if(_connections, [](const Handle<Connection>& known) { return known->isReleased(); });
    return !_stopped;
}

void Gate::serve(const Call& call, const String& command, const Handle<IputStream>& params) {
    const Object object = find(paramOf(call, "id"));
    if (object.access == LoggedIn)
        setCaller(call, _state->identify(paramOf(call, "token")));
    if (!object.server->__ex(call, command, params))
        throw Exception("server-error:cmd not found");
}

Gate::Object Gate::find(const String& objectId) const {
    const ObjectId id(objectId);
    const std::lock_guard lock(_mutex);
    const auto entry = _objects.find(id.categories.empty() ? id.identity : id.categories.front());
    if (entry == _objects.end())
        throw Exception("server-error:object not found");
    return entry->second;
}

} // namespace peers
