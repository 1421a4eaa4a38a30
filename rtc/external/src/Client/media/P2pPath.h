#pragma once

#include "rtc/external/src/Client/media/Arrivals.h"
#include "rtc/external/src/Client/media/MediaCarrier.h"
#include "rtc/external/src/Endpoint/Endpoint.h"
#include "rtc/external/src/Stun/StunConn.h"

#include <climits>
#include <map>

namespace Client {

/// Looks for a way straight to the other party, and gives it to the carrier as its path 3.
///
/// An attempt asks the STUN server at the endpoint's host for the public address of a new socket, swaps addresses
/// with the other party through the endpoint, and sends binding checks from that socket to all of theirs. Either
/// party may offer first. Any thread may use it. It lives until it is closed.
class P2pPath final : public Endpoint::P2pEndpointServer, public Stun::StunListener {
public:
    P2pPath(Common::Handle<MediaCarrier> carrier, const Common::Handle<Common::Application>& application,
            Common::Handle<Common::NetDriver> netDriver)
        : _carrier(std::move(carrier)), _arrivals(Common::makeHandle<Arrivals>(_carrier)),
          _netDriver(std::move(netDriver)), _answers(Common::makeHandle<JobQueue>(application)) {}

    /// Serves the other party's offers on this connection to the endpoint from now on; an empty one ends that.
    void setEndpoint(const Common::Handle<Common::ObjectAgent>& agent,
                     const Common::Handle<Common::Connection>& connection);
    /// Makes up to three attempts, six seconds apart, and repeats their checks. Only while the endpoint is connected.
    void schedule();
    /// Drops the path, and begins a new series of attempts.
    void restart();
    /// The endpoint has been connected anew, as after a change of network that nobody reports. It restarts unless the
    /// path is heard again soon.
    void onReconnected();
    /// Whether something has come over the path lately.
    bool isHeard() const { return _arrivals->areRecent(); }
    void close();

    /// The addresses that were tried, for the session's report.
    Common::String getLog();

    void p2pSync_begin(const Common::Handle<Common::ServerCall>& call, const Endpoint::P2pHost& caller) override;
    void onMappedAddress(const Common::Handle<Stun::StunConn>& conn, const Common::String& host, int port) override;

private:
    enum class State {
        Idle,
        Probing,   ///< waits for its own public address, to offer it
        Answering, ///< waits for it, to answer the other party's offer
        Offered,
        Checking,
        Connected,
    };

    /// Where a check goes, the best first.
    enum class Target { Local, Mapped, MappedPlusTwo, MappedPlusOne, Anywhere };

    void onBindingAnswered(const Common::Handle<Stun::StunConn>& conn, const Common::String& host, int port);
    void onOfferAnswered(const Endpoint::P2pHost& remote);

    // These are called with the lock held.
    void enter(State state);
    void startProbe();
    void closeProbe();
    void answerPending(bool accepted);
    void connectCandidates();
    void closeCandidates();
    Common::Handle<Stun::StunConn> addCandidate(Target target);
    Common::Handle<Stun::StunConn> startCheck(Target target, const Common::String& host, int port);
    void adopt(const Common::Handle<Stun::StunConn>& conn);
    void stop();
    void reset();

    const Common::Handle<MediaCarrier> _carrier;
    const Common::Handle<Arrivals> _arrivals;
    const Common::Handle<Common::NetDriver> _netDriver;
    const Common::Handle<JobQueue> _answers;

    std::mutex _mutex; // guards the rest
    bool _closed = false;
    Common::Handle<Common::ObjectAgent> _endpointAgent;
    Common::Handle<Common::Connection> _endpointConnection;

    State _state = State::Idle;
    unsigned _stateTicks = 0;
    std::optional<rtc::Stopwatch> _sinceReconnect; ///< while the path is in doubt
    int _tries = 0;
    Common::Handle<Common::ServerCall> _pendingSync;
    Endpoint::P2pHost _local; // first the public address, second the socket's own
    Endpoint::P2pHost _remote;
    Common::Handle<Stun::StunConn> _probe;
    std::map<Common::Handle<Stun::StunConn>, int> _candidates; // with their ranks; the lowest is the best
    int _bestRank = INT_MAX;
    Common::String _log;
};

} // namespace Client
