#pragma once

#include "Common/Interface.h"

// How the members of a group talk to each other.
namespace Common {

#define REPLICA_OPERATIONS(OP)                                                                                         \
    OP(replicaUpdate, (int index, bool synced, int master, int term), (bool synced, int master, int term))             \
    OP(replicaShutdown, (int index), ())                                                                               \
    OP(electionMasterStart, (int candidate, int term), ())                                                             \
    OP(electionMasterStop, (int candidate, int term, bool elected), ())
COMMON_INTERFACE(Replica, Common, REPLICA_OPERATIONS);

} // namespace Common
