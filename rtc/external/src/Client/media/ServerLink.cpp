#include "rtc/external/src/Client/media/ServerLink.h"

#include "Common/Net.h"
#include "Common/ObjectId.h"

using namespace Common;

namespace Client {
namespace {

constexpr int MaxTries = 3;

} // namespace

void ServerLink::setAgent(const Handle<ObjectAgent>& agent, const String& objectId) {
    _agent = agent;
    if (!agent)
        return;
    // The raw data on a connection belongs to one session.
    agent->setConnCache(false);
    if (ObjectId id; decodeObjectId(objectId, id) && !id.endpoints.empty())
        _host = id.endpoints.front().host;
}

ServerLink::Attempt ServerLink::nextAttempt(bool isEarly) {
    if (_pending || _connection || _tries >= MaxTries)
        return {};
    if (!_agent) {
        ++_tries;
        return {};
    }
    if (isEarly)
        _tries = 0;
    _pending = true;
    _overtaken = false;
    const Handle<Connection> current = _agent->getConnection();
    _pairSwitches = current ? current->getPairSwitches() : 0;
    return {_agent, _wasConnected ? Kind::Reconnect : Kind::Connect, _tries};
}

void ServerLink::succeed(const Handle<DataReceiver>& receiver) {
    _pending = false;
    _wasConnected = true;
    if (_overtaken)
        return;
    _connection = _agent->getConnection();
    if (!_connection) {
        ++_tries;
        return;
    }
    // Datagrams stay on the poll thread, as those of the peer-to-peer path do.
    _connection->setDataReceiver(receiver, /*inProcessor=*/false);
    // A call that is waiting moves to TCP with the rest of the traffic.
    if (const unsigned switches = _connection->getPairSwitches(); switches == _pairSwitches + 1 && switches % 2)
        _pairSwitches = switches;
}

void ServerLink::fail(const String& reason) {
    _pending = false;
    _tries = reason.startsWith("agent-error") ? _tries + 1 : MaxTries;
}

void ServerLink::restart() {
    if (const Handle<Connection> connection = std::move(_connection))
        connection->setDataReceiver({}, false);
    _overtaken = _pending;
    _tries = 0;
}

bool ServerLink::isLost() const {
    return _connection && (_connection->isReleased() || _connection->getPairSwitches() != _pairSwitches);
}

bool ServerLink::hasGivenUp() const {
    return !_pending && !_connection && _tries >= MaxTries;
}

String ServerLink::protocol() const {
    const Handle<NetSender> sender = _connection ? _connection->getSender() : nullptr;
    return sender ? sender->getProtocol() : String();
}

} // namespace Client
