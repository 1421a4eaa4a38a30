#pragma once

#include "Common/Handle.h"
#include "Common/String.h"

namespace Common {

class ObjectAgent;
class ObjectServer;

/// Brings a service into step with its role, and then says so with `masterSyncDone` or `slaveSyncDone`, at once or
/// later. It is called with no lock held, mostly on the manager thread, so it must not wait for a call. A previous
/// master is -1 when there was none, or when it is the same as the new one.
class ReplicaListener : public virtual Shared {
public:
    virtual void onMasterSync(int previousMaster) = 0;
    virtual void onMasterReady() = 0;
    /// Only once the master is ready.
    virtual void onSlaveSync(int previousMaster, int master) = 0;
    virtual void onSlaveReady(int master) = 0;
};

/// An application as one member of its group. The members watch each other and elect a master by majority; in a group
/// of two, one that is left alone takes over. Any thread may use it.
class ReplicaManager : public virtual Shared {
public:
    // The values are written only when the result is true.
    virtual bool isMaster() = 0;
    virtual bool isMasterSync(int& previousMaster) = 0;
    virtual bool isSlave(int& master) = 0;
    virtual bool isSlaveSync(int& previousMaster, int& master) = 0;
    virtual bool isReplicaUp(int index) = 0;

    /// Ignored when the role has changed meanwhile.
    virtual void masterSyncDone() = 0;
    virtual void slaveSyncDone(int master) = 0;

    /// Servers on the group's adapter, and agents for them, through which the members talk to each other.
    virtual bool addServer(const String& identity, const Handle<ObjectServer>& server) = 0;
    /// Empty while there is no master.
    virtual Handle<ObjectAgent> createMasterAgent(const String& identity) = 0;
    virtual Handle<ObjectAgent> createReplicaAgent(const String& identity, int index) = 0;
};

} // namespace Common
