#pragma once

#include "Common/Connection.h"
#include "Common/ObjectAgent.h"

namespace Client {

/// A session's connection to one of its two servers, and the count of the attempts at it. It has no lock.
class ServerLink {
public:
    enum class Kind { Connect, Reconnect };

    /// A call that is to be made; none without an agent.
    struct Attempt {
        Common::Handle<Common::ObjectAgent> agent;
        Kind kind = Kind::Connect;
        int tries = 0;
    };

    /// Without an agent, every look for an attempt counts as one that failed.
    void setAgent(const Common::Handle<Common::ObjectAgent>& agent, const Common::String& objectId);

    /// What is due now; `succeed` or `fail` must follow it. Earlier failures are forgiven while it `isEarly`.
    Attempt nextAttempt(bool isEarly);
    /// Takes over the connection that the attempt went on. After a restart the server may have seen the attempt on
    /// another one, so a reconnect is due instead.
    void succeed(const Common::Handle<Common::DataReceiver>& receiver);
    /// Only a failure of the network is worth another try.
    void fail(const Common::String& reason);
    /// Lets go of the connection and begins counting anew.
    void restart();

    bool hasGivenUp() const;
    /// Also when the traffic has moved between UDP and TCP: the server takes datagrams only from the connection that
    /// carried the last connect or reconnect.
    bool isLost() const;

    const Common::Handle<Common::ObjectAgent>& agent() const { return _agent; }
    const Common::Handle<Common::Connection>& connection() const { return _connection; }
    /// That of the connection's socket: "udp" or "tcp".
    Common::String protocol() const;
    /// The first that the object id names.
    const Common::String& host() const { return _host; }

private:
    Common::Handle<Common::ObjectAgent> _agent;
    Common::Handle<Common::Connection> _connection;
    Common::String _host;
    /// The connection's count at the time at which the call that bound it was sent.
    unsigned _pairSwitches = 0;
    int _tries = 0;
    bool _pending = false;
    bool _overtaken = false; ///< the pending attempt began before the last restart
    bool _wasConnected = false;
};

} // namespace Client
