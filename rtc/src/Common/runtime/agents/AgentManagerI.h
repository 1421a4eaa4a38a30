#pragma once

#include "Common/String.h"
#include "rtc/src/Common/transport/Upcalls.h"

#include <array>
#include <atomic>
#include <deque>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

namespace Common {

class AdapterManagerI;
class AgentCallI;
class ConnectionManagerI;
class EventManagerI;
class LocateManagerI;
class ObjectAgentI;
class ResolvedEndpoints;
struct AppContext;

/// Makes and caches an application's agents, stamps their calls, and sees to those that wait for the network.
class AgentManagerI final : public AgentFactory {
public:
    AgentManagerI(const Handle<AppContext>& context, const Handle<EventManagerI>& events,
                  const Handle<ConnectionManagerI>& connections, const Handle<LocateManagerI>& locating,
                  const Handle<AdapterManagerI>& adapters);

    Handle<ObjectAgent> createAgent(const String& objectId, const Handle<ConnectionI>& connection) override;
    Handle<ObjectAgent> createAgent(const ObjectId& id, const Handle<ConnectionI>& connection, bool cached) override;

    void setMagicSeed(const String& seed);

    void schd();
    void updateStatistics();
    /// While the restart queue is closed, a call that would wait there ends with the result it has.
    void openRestarts();
    void closeRestarts();
    /// Empties the cache for good.
    void close();

    // For its agents and their calls.
    AppContext& context() const { return *_context.get(); }
    EventManagerI& events() const { return *_events.get(); }
    const Handle<ConnectionManagerI>& connections() const { return _connections; }
    LocateManagerI& locating() const { return *_locating.get(); }
    AdapterManagerI& adapters() const { return *_adapters.get(); }
    unsigned requestTimeout() const { return _requestTimeout; }
    /// The manager's 16-byte identity and the next of its sequence numbers.
    String nextMagic();
    /// False when the queue is closed.
    bool addRestart(const Handle<AgentCallI>& call);
    /// Runs the list on every tick until it keeps no calls any more, or ends them when the queue is closed.
    void lookAfter(const Handle<ResolvedEndpoints>& list);
    void removeAgent(const ObjectAgentI* agent);

private:
    struct Living {
        ObjectAgentI* agent;
        unsigned checkTicks;
        String cacheKey; ///< empty outside the cache
    };
    struct Cached {
        Handle<ObjectAgentI> agent;
        unsigned useTicks;
    };
    struct Waiting {
        Handle<AgentCallI> call;
        unsigned sinceTicks;
    };

    Handle<ObjectAgentI> findCached(const String& key);
    Handle<ObjectAgentI> addAgent(const ObjectId& id, const Handle<ConnectionI>& connection, const String& cacheKey);
    void checkAgents();
    Handle<AgentCallI> takeRestart(unsigned minWait);
    std::set<Handle<ResolvedEndpoints>> takeKeepers();

    const Handle<AppContext> _context;
    const Handle<EventManagerI> _events;
    const Handle<ConnectionManagerI> _connections;
    const Handle<LocateManagerI> _locating;
    const Handle<AdapterManagerI> _adapters;
    std::atomic<unsigned> _requestTimeout = 180'000;

    std::mutex _magicMutex;
    std::array<unsigned char, 16> _identity{};
    unsigned _sequence = 0;

    // An agent's destructor takes this lock, so no handle of an agent may be dropped under it.
    std::mutex _agentsMutex;
    std::list<Living> _living; ///< the one checked longest ago first
    std::unordered_map<const ObjectAgentI*, std::list<Living>::iterator> _places;
    std::map<String, Cached> _cache;
    size_t _cacheSize = 10'000;
    unsigned _cacheTimeout = 1'800'000;
    bool _closed = false;

    std::mutex _restartsMutex;
    std::deque<Waiting> _restarts;
    std::set<Handle<ResolvedEndpoints>> _keepers; ///< of calls whose hosts are being looked up
    bool _restartsOpen = true;
};

} // namespace Common
