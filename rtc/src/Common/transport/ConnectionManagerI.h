#pragma once

#include "Common/Net.h"
#include "rtc/src/Common/transport/AnswerWatch.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/EventManagerI.h"
#include "rtc/src/Common/transport/Upcalls.h"

#include <atomic>
#include <condition_variable>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

namespace Common {

class ConnectionI;

/// Makes the connections of an application and holds each from the moment it has a sender until it is closed. Any
/// thread may use it, with no lock held.
class ConnectionManagerI : public virtual Shared {
public:
    ConnectionManagerI(const Handle<AppContext>& context, const Handle<EventManagerI>& eventManager,
                       const Handle<NetDriver>& driver);
    ~ConnectionManagerI() override;

    void activate(const Handle<AgentFactory>& agents);
    /// Closes all connections and makes no more. The event manager then has their last events to process.
    void deactivate();
    /// For good: deactivates, and lets the agent factory go.
    void close();

    /// Every 10 ms: visits a few connections in turn, to check them or to close those that are idle or long released.
    void schd();
    /// Reads "ConnectionManager.ConnectionTimeout" and publishes the statistics.
    void updateStatistics();
    /// For a change of network.
    void closeAll();
    /// As `Application::getPeers`.
    std::set<std::pair<String, String>> peers();
    /// The tick of the last `closeAll`, or of the construction; never much more than an hour ago.
    unsigned resetTicks() const { return _resetTicks; }

    /// A connection that waits for `attachSender`. A negative threshold means no compression; it is at least 128.
    Handle<ConnectionI> createConnection(const String& protocol, int zipThreshold);
    /// An outgoing connection, with its TCP partner if the endpoint asks for one; empty when none can be made. All who
    /// ask for a shared one get the same until it is released. It may block to look a name up.
    Handle<ConnectionI> getConnection(const String& endpointText, bool shared);

    // For the connections.

    const Handle<AppContext> context;
    const Handle<EventManagerI> events;
    const Handle<NetDriver> driver;
    /// Set when a UDP socket fails, cleared by any datagram: meanwhile UDP connections give up sooner.
    std::atomic<bool> networkChanged = false;
    /// Set when UDP turns out to be blocked, cleared by any datagram: meanwhile the other pairs find out sooner.
    std::atomic<bool> udpBlocked = false;
    /// Of all UDP connections together.
    AnswerWatch rawDataWatch;

    Handle<AgentFactory> agents() const { return _agents; }
    /// One that has neither a sender nor a place here yet.
    Handle<ConnectionI> make(const String& protocol, int zipThreshold);
    unsigned connectionTimeout() const { return _timeout; }
    /// An outgoing connection has a key. While the manager is not active it closes the connection and returns false.
    bool addConnection(const Handle<ConnectionI>& connection, const String& key);
    /// Follows the connection's state: a released one waits to be closed, a closed one is let go.
    void retire(ConnectionI& connection);

private:
    struct Entry {
        Handle<ConnectionI> connection;
        String key;
    };
    using List = std::list<Entry>;
    struct Place {
        List* list;
        List::iterator entry;
    };

    Handle<ConnectionI> open(const String& endpointText, const String& key);
    std::vector<Entry> nextToVisit(List& list);
    void moveToRelease(Place& place);
    void closeEach();

    Handle<AgentFactory> _agents;
    std::atomic<bool> _active = false;
    std::atomic<unsigned> _timeout;
    std::atomic<unsigned> _resetTicks;

    std::mutex _mutex;
    List _tcp, _udp, _releasing; ///< the next to be visited first
    std::unordered_map<const ConnectionI*, Place> _places;
    std::map<String, Handle<ConnectionI>> _outgoing;
    std::set<String> _opening; ///< the shared keys for which some thread is connecting
    std::condition_variable _opened;
};

} // namespace Common
