#pragma once

#include "Common/ObjectAgent.h"
#include "rtc/src/Common/transport/OutgoingCall.h"

#include <vector>

namespace Common {

class AgentManagerI;
class ConnectionI;
class EndpointList;
class ObjectAgentI;
struct EndpointItem;

/// One request, from its start to its one result: it goes from endpoint to endpoint until one answers, starts again
/// after trouble with the network, and has the result delivered. A failure is first offered to the agent's listener.
///
/// It has no lock, because it is in one party's hands at a time: a connection's, a locate list's, the restart queue's,
/// the listener's. So whoever has passed it on must not touch it any more.
class AgentCallI final : public OutgoingCall, public ExecuteBase, public FailedCall {
public:
    enum Delivery {
        OnProcessor,
        AtOnce, ///< for a receiver that only wakes another thread
    };

    AgentCallI(const Handle<ObjectAgentI>& agent, const String& command, const Stream& params,
               const Handle<CallParams>& ownParams, const Handle<AgentAsync>& receiver, const Handle<Shared>& userData,
               Delivery delivery);
    ~AgentCallI() override;

    /// The first attempt, and each one out of the restart queue.
    void start();
    /// For the list that has kept the call until its locator answered.
    void restart();
    /// For a list that has kept the call and knows no endpoint for it.
    void failToPlace();
    /// Has the call start again in a second; false when it has lasted too long for that.
    bool waitForHosts();
    /// Ends the call with the result that it has.
    void conclude() override;

    void cmdResult(int result, const Stream& reply) override;

    // For the listener.
    String reason() const override;
    void repeat() override;

    // For the endpoint lists.
    void tryEndpoint(const Handle<EndpointItem>& item, const Handle<ConnectionI>& connection);
    bool hasTried(const Handle<EndpointItem>& item) const;
    int tries() const { return _tries; }
    bool hasExpired() const { return period() >= timeout; }
    AgentManagerI& manager() const;
    /// The adapter's list through which an object locator's list last sent the call.
    Handle<EndpointList> innerList;

private:
    static constexpr int NoResult = -1;

    void execute() override;

    bool stopsForCancel();
    void tryConnection(const Handle<ConnectionI>& connection);
    bool retry(const Handle<EndpointList>& list, int outcome);
    void finish();
    bool isKeptByListener();
    void waitRestart();
    void forgetAttempts();
    void setOwnFailure(const char* what);
    unsigned period() const;

    const Handle<ObjectAgentI> _agent;
    const Handle<CallParams> _ownParams;
    Handle<ObjectAgentI> _route; ///< whose connections are used: the agent's router, or the agent
    Handle<AgentAsync> _receiver;
    Handle<Shared> _userData;
    const Delivery _delivery;
    const bool _urgent;

    Handle<EndpointList> _list;
    Handle<EndpointItem> _tryedEndpoint;
    Handle<ConnectionI> _tryedConnection;
    std::vector<Handle<EndpointItem>> _failedEndpoints;
    int _tries = 0;

    int _result = NoResult;
    Stream _reply;
    bool _wasOffered = false; ///< to the listener
    std::atomic<bool> _finished = false;
};

} // namespace Common
