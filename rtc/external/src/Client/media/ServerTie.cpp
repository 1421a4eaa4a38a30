#include "rtc/external/src/Client/media/ServerTie.h"

#include "Common/Net.h"

using Common::Connection, Common::Handle, Common::String;

namespace Client {

Handle<Common::CallParams> ServerTie::callParams() {
    return Common::CallParams::create({{"__magic", ""}});
}

unsigned ServerTie::movesOf(const Handle<Connection>& connection) {
    return connection && !connection->isReleased() ? connection->getPairSwitches() : 0;
}

// A call that is waiting moves to TCP with the rest of the traffic.
ServerTie::ServerTie(Handle<Connection> connection, unsigned movesBefore)
    : _connection(std::move(connection)), _moves(movesBefore) {
    if (const unsigned moves = movesOf(_connection); moves == _moves + 1 && moves % 2 != 0)
        _moves = moves;
}

String ServerTie::protocol() const {
    const Handle<Common::NetSender> sender = _connection ? _connection->getActiveSender() : nullptr;
    return sender ? sender->getProtocol() : String();
}

bool ServerTie::isLost() const {
    return _connection && (_connection->isReleased() || movesOf(_connection) != _moves);
}

} // namespace Client
