#pragma once

#include "Common/CallParams.h"
#include "Common/Connection.h"

namespace Client {

/// The connection to which a server has tied a login, or a session's datagrams, by a call that came over it. To the
/// server UDP and TCP are two connections, so the tie is lost with the connection's end and also when the traffic moves
/// from one to the other. It has no lock.
class ServerTie {
public:
    /// For the call. Servers answer one that is sent again from memory, but it may come over another connection than
    /// the first time, and has to be served to tie that.
    static Common::Handle<Common::CallParams> callParams();
    /// How often the traffic of `connection` has moved; to be asked when the call leaves. 0 without a connection.
    static unsigned movesOf(const Common::Handle<Common::Connection>& connection);

    ServerTie() = default;
    /// Made with the call's answer.
    ServerTie(Common::Handle<Common::Connection> connection, unsigned movesBefore);

    const Common::Handle<Common::Connection>& connection() const { return _connection; }
    explicit operator bool() const { return bool(_connection); }
    /// That of the socket which carries the traffic now: "udp" or "tcp". Empty without a connection.
    Common::String protocol() const;
    bool isLost() const;

private:
    Common::Handle<Common::Connection> _connection;
    unsigned _moves = 0;
};

} // namespace Client
