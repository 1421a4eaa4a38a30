#include "rtc/external/src/Client/media/ServerAgent.h"

#include "Common/Connection.h"

using namespace Common;

namespace Client {

Handle<ServerAgent> ServerAgent::create(const Handle<SessionHost>& host, const String& objectId) {
    const Handle<ObjectAgent> agent = host->createAgent(objectId);
    return agent ? makeHandle<ServerAgent>(host, agent) : nullptr;
}

// The raw data on a connection belongs to one session.
ServerAgent::ServerAgent(Handle<SessionHost> host, Handle<ObjectAgent> agent)
    : _host(std::move(host)), _agent(std::move(agent)) {
    _agent->setConnCache(false);
}

ServerAgent::~ServerAgent() {
    if (const Handle<Connection> connection = _agent->getConnection())
        connection->release();
    _host->removeAgent(_agent);
}

} // namespace Client
