#pragma once

#include "Common/Connection.h"
#include "rtc/src/Common/runtime/replicas/ReplicaInterface.h"
#include "rtc/src/Common/runtime/replicas/ReplicaState.h"

#include <mutex>

namespace Common {

/// Keeps track of one member by exchanging reports with it. Its lock is innermost.
class ReplicaNodeI final : public ConnectionListener {
public:
    ReplicaNodeI(int ownIndex, int index, const Handle<ObjectAgent>& objectAgent);

    ReplicaView view() const;
    void markUp(const ReplicaReport& report);
    void markDown();

    /// Sends this member's report when one is due. Hold no lock.
    void schd(const ReplicaReport& own);

    const int index;
    const ReplicaAgent agent;

private:
    void onConnected(const Handle<Connection>&) override {}
    void onDisconnected(const Handle<Connection>& connection) override;

    unsigned interval() const;
    void send(const ReplicaReport& own);
    void onAnswer(const ReplicaReport& report);
    bool takeRetry();

    const int _ownIndex;

    mutable std::mutex _mutex;
    ReplicaView _view;
    bool _connectionClosed = true;
    bool _inFlight = false;
    bool _mayRetry = true;
    unsigned _lastTicks; ///< of the last sign of life, or of the last failure
    Handle<Connection> _connection;
};

} // namespace Common
