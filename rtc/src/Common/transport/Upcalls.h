#pragma once

#include "Common/Handle.h"
#include "Common/ObjectId.h"

// What connections need of the adapters and agents that stand above them. Both are called with no lock held.
namespace Common {

class ConnectionI;
class ObjectAgent;
class ServerCallI;

/// The side of an adapter that takes the requests of its connections.
class RequestRouter : public virtual Shared {
public:
    /// Runs inside an event of the connection, on any thread: whatever is not the framework's own goes into a job.
    virtual void onRecvRequest(const ObjectId& id, const Handle<ServerCallI>& call) = 0;
};

/// Makes agents; with a connection, such as are bound to it.
class AgentFactory : public virtual Shared {
public:
    /// The cached agent for that text; empty, and logged, when the text is no object id.
    virtual Handle<ObjectAgent> createAgent(const String& objectId, const Handle<ConnectionI>& connection) = 0;
    virtual Handle<ObjectAgent> createAgent(const ObjectId& id, const Handle<ConnectionI>& connection, bool cached) = 0;
};

} // namespace Common
