#include "rtc/src/Common/runtime/replicas/ReplicaNodeI.h"

#include "Common/Time.h"

namespace Common {
namespace {

constexpr int CallTimeoutSeconds = 6;
/// A failure sooner than this after a sign of life is no time-out, and may be only the connection's.
constexpr unsigned RetryWindow = CallTimeoutSeconds * 1000;

} // namespace

ReplicaNodeI::ReplicaNodeI(int ownIndex, int index, const Handle<ObjectAgent>& objectAgent)
    : index(index), agent(objectAgent), _ownIndex(ownIndex), _lastTicks(getCurTicks()) {
    agent->setTimeout(CallTimeoutSeconds);
}

ReplicaView ReplicaNodeI::view() const {
    std::lock_guard lock(_mutex);
    return _view;
}

void ReplicaNodeI::markUp(const ReplicaReport& report) {
    std::lock_guard lock(_mutex);
    _view = {ReplicaView::Up, report};
    _connectionClosed = false;
    _mayRetry = true;
    _lastTicks = getCurTicks();
}

void ReplicaNodeI::markDown() {
    std::lock_guard lock(_mutex);
    _view.presence = ReplicaView::Down;
    _inFlight = false;
    _mayRetry = true;
    _lastTicks = getCurTicks();
}

void ReplicaNodeI::schd(const ReplicaReport& own) {
    {
        std::lock_guard lock(_mutex);
        if (_inFlight || (!_connectionClosed && getCurTicks() - _lastTicks < interval()))
            return;
        _connectionClosed = false;
        _inFlight = true;
    }
    send(own);
}

// The higher of two members asks more often, and one exchange serves both.
unsigned ReplicaNodeI::interval() const {
    const unsigned whileUp = index > _ownIndex ? 1500 : 1000;
    return _view.presence == ReplicaView::Up ? whileUp : 2 * whileUp;
}

void ReplicaNodeI::send(const ReplicaReport& own) {
    const auto onResult = [self = Handle<ReplicaNodeI>(this), own](int result, const Handle<IputStream>& reply) {
        ReplicaReport report;
        if (ReplicaAgent::replicaUpdate_end(result, reply, report.synced, report.reign.master, report.reign.term))
            self->onAnswer(report);
        else if (self->takeRetry())
            self->send(own);
        else
            self->markDown();
    };
    agent.replicaUpdate_begin(makeAsync(onResult), _ownIndex, own.synced, own.reign.master, own.reign.term);
}

void ReplicaNodeI::onAnswer(const ReplicaReport& report) {
    markUp(report);
    const Handle<Connection> connection = agent->getConnection();
    _connection = connection;
    if (connection)
        connection->setListener(this);
    std::lock_guard lock(_mutex);
    _inFlight = false;
}

bool ReplicaNodeI::takeRetry() {
    std::lock_guard lock(_mutex);
    return std::exchange(_mayRetry, false) && _view.presence != ReplicaView::Down &&
           getCurTicks() - _lastTicks < RetryWindow;
}

// The next report goes at once, and is itself the second chance.
void ReplicaNodeI::onDisconnected(const Handle<Connection>& connection) {
    if (connection != _connection)
        return;
    std::lock_guard lock(_mutex);
    _connectionClosed = true;
    _mayRetry = false;
}

} // namespace Common
