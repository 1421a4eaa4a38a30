#pragma once

#include "Common/Replica.h"
#include "rtc/src/Common/runtime/replicas/ReplicaNodeI.h"

#include <atomic>

namespace Common {

class Adapter;
class AgentManagerI;

/// Runs a `ReplicaState`: feeds it what the nodes know, and does what it asks for once the lock is released.
class ReplicaManagerI final : public ReplicaManager, public ReplicaServer {
public:
    /// Throws when a member can't be named.
    static Handle<ReplicaManagerI> open(const Handle<AgentManagerI>& agents, const Handle<ReplicaListener>& listener,
                                        bool direct);

    /// False when its adapter can't listen.
    bool activate();
    /// Tells the others that this member is leaving.
    void deactivate();
    /// For good: leaves its adapter and lets the listener go.
    void close();
    void schd();
    void updateStatistics();

    bool isMaster() override;
    bool isMasterSync(int& previousMaster) override;
    bool isSlave(int& master) override;
    bool isSlaveSync(int& previousMaster, int& master) override;
    bool isReplicaUp(int index) override;
    void masterSyncDone() override;
    void slaveSyncDone(int master) override;
    bool addServer(const String& identity, const Handle<ObjectServer>& server) override;
    Handle<ObjectAgent> createMasterAgent(const String& identity) override;
    Handle<ObjectAgent> createReplicaAgent(const String& identity, int index) override;

private:
    ReplicaManagerI(const Handle<AgentManagerI>& agents, const Handle<Adapter>& adapter,
                    const Handle<ReplicaListener>& listener);

    bool replicaUpdate(const Handle<ServerCall>&, const int& index, const bool& synced, const int& master,
                       const int& term, bool& ownSynced, int& ownMaster, int& ownTerm) override;
    bool replicaShutdown(const Handle<ServerCall>&, const int& index) override;
    bool electionMasterStart(const Handle<ServerCall>&, const int& candidate, const int& term) override;
    bool electionMasterStop(const Handle<ServerCall>&, const int& candidate, const int& term,
                            const bool& elected) override;

    void createNodes();
    bool isMember(int index) const { return index >= 0 && index < int(_nodes.size()); }
    ReplicaState state();
    ReplicaState::Group survey();
    void perform(ReplicaState::Task task, const ReplicaState& state);
    void canvass(int term);
    void countVote(int term, int voter, bool inFavour);

    const Handle<AgentManagerI> _agents;
    const Handle<Adapter> _adapter;
    const int _index;
    std::vector<Handle<ReplicaNodeI>> _nodes;  ///< of all members, by index; neither list changes once it is open
    std::vector<Handle<ReplicaNodeI>> _others; ///< without this member's own
    Handle<ReplicaListener> _listener;
    std::atomic<bool> _active = false;

    std::mutex _mutex;
    ReplicaState _state;
};

} // namespace Common
