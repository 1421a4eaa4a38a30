#pragma once

#include "rtc/external/src/Client/media/Arrivals.h"
#include "rtc/external/src/Client/media/LinkState.h"
#include "rtc/external/src/Client/media/ServerAgent.h"
#include "rtc/external/src/Client/media/ServerTie.h"

namespace Client {

/// A session's way to one of its two servers: `LinkState` tells what it is to do. It has no lock.
class ServerLink {
public:
    /// A call that is to be made; none without an agent.
    struct Attempt {
        Common::Handle<ServerAgent> agent;
        bool isReconnect = false;
        int tries = 0;
        unsigned movesBefore = 0; ///< see ServerTie
    };

    /// `receiver` takes the server's datagrams.
    explicit ServerLink(Common::Handle<Common::DataReceiver> receiver)
        : _arrivals(Common::makeHandle<Arrivals>(std::move(receiver))) {}

    /// False for an invalid id; every look for an attempt then counts as one that failed.
    bool setServer(const Common::Handle<SessionHost>& host, const Common::String& objectId);

    /// What is due now; `succeed` or `fail` must follow it. Earlier failures are forgiven while it `isEarly`. A server
    /// that reports that it doesn't hear us counts as silent.
    Attempt nextAttempt(bool isEarly, bool isUnheard = false);
    /// Takes over the connection that the attempt went on, and leaves it the agent that is no longer needed.
    void succeed(Attempt& attempt);
    /// Only a failure of the network is worth another try.
    void fail(const Common::String& reason);

    /// Lets go of a connection that is lost; true when there was one.
    bool dropLost();
    void onNetworkChanged();
    /// True once after a silence.
    bool hearsAgain();
    /// Whether it is up, and has not been silent for long.
    bool isHeard() const;

    bool hasGivenUp() const { return _state.phase() == LinkState::Phase::GivenUp; }
    /// Why the last attempt failed.
    const Common::String& failure() const { return _failure; }
    const Common::Handle<ServerAgent>& agent() const { return _agent; }
    /// Empty unless it is up.
    const Common::Handle<Common::Connection>& connection() const { return _tie.connection(); }
    Common::String protocol() const { return _tie.protocol(); }
    /// The first that the object id names.
    const Common::String& host() const { return _host; }

private:
    Common::Handle<SessionHost> _client;
    Common::String _objectId;
    Common::String _host;
    Common::Handle<ServerAgent> _agent;
    Common::Handle<Arrivals> _arrivals;
    LinkState _state;
    ServerTie _tie;
    Common::String _failure;
    bool _isSilent = false;
};

} // namespace Client
