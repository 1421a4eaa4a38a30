#include "rtc/external/src/Client/media/ServerLink.h"

#include "Common/ObjectId.h"

#include <limits>

using namespace Common;

namespace Client {

bool ServerLink::setServer(const Handle<SessionHost>& client, const String& objectId) {
    _client = client;
    _objectId = objectId;
    _agent = ServerAgent::create(client, objectId);
    if (ObjectId id; decodeObjectId(objectId, id) && !id.endpoints.empty())
        _host = id.endpoints.front().host;
    return bool(_agent);
}

ServerLink::Attempt ServerLink::nextAttempt(bool isEarly, bool isUnheard) {
    const auto silentMs = isUnheard ? std::numeric_limits<int64_t>::max() : _arrivals->silentMs();
    if (!_state.begin(isEarly && _agent, silentMs))
        return {};
    const bool isRenewal = _state.phase() == LinkState::Phase::Renewing;
    const Handle<ServerAgent> agent = isRenewal ? ServerAgent::create(_client, _objectId) : _agent;
    if (!agent) {
        _state.fail(/*isOfNetwork=*/true);
        return {};
    }
    return {agent, _state.isKnown(), _state.tries(), ServerTie::movesOf(agent->agent()->getConnection())};
}

void ServerLink::succeed(Attempt& attempt) {
    if (!_state.succeed())
        return;
    std::swap(_agent, attempt.agent);
    const Handle<Connection> connection = _agent->agent()->getConnection();
    if (!connection)
        return _state.lose();
    _tie = ServerTie(connection, attempt.movesBefore);
    // Datagrams stay on the poll thread, as those of the peer-to-peer path do.
    connection->setDataReceiver(_arrivals, /*inProcessor=*/false);
}

void ServerLink::fail(const String& reason) {
    _failure = reason;
    // It has lost the session, and so the connection that the session still has is worth nothing.
    if (reason.startsWith("server-error:object not found"))
        _state.lose();
    _state.fail(reason.startsWith("agent-error"));
}

bool ServerLink::dropLost() {
    if (!_tie.isLost())
        return false;
    _tie = {};
    _state.lose();
    return true;
}

void ServerLink::onNetworkChanged() {
    _tie = {};
    _state.onNetworkChanged();
}

bool ServerLink::isHeard() const {
    return connection() && _arrivals->areRecent();
}

bool ServerLink::hearsAgain() {
    const bool isSilent = _arrivals->silentMs() >= Arrivals::LongSilenceMs;
    return std::exchange(_isSilent, isSilent) && !isSilent;
}

} // namespace Client
