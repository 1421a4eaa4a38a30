#include "rtc/src/Common/runtime/replicas/ReplicaManagerI.h"

#include "Common/Sync.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/FailureFrom.h"

#include <memory>

namespace Common {
namespace {

/// Of the group's adapter, and of the member's server on it.
constexpr const char* Name = "Replica";
constexpr int FarewellPatience = 100;

void require(bool valid) {
    if (!valid)
        throw Exception("invalid parameters");
}

} // namespace

Handle<ReplicaManagerI> ReplicaManagerI::open(const Handle<AgentManagerI>& agents,
                                              const Handle<ReplicaListener>& listener, bool direct) {
    const Handle<Adapter> adapter = agents->adapters().createAdapter(Name, direct);
    const Handle<ReplicaManagerI> member = new ReplicaManagerI(agents, adapter, listener);
    // First, because a direct adapter can name a member that has no configured endpoints only once it publishes.
    adapter->addServer(Name, member, true);
    try {
        member->createNodes();
    } catch (const Exception&) {
        member->close();
        throw;
    }
    return member;
}

ReplicaManagerI::ReplicaManagerI(const Handle<AgentManagerI>& agents, const Handle<Adapter>& adapter,
                                 const Handle<ReplicaListener>& listener)
    : _agents(agents), _adapter(adapter), _index(agents->context().groupIndex), _listener(listener),
      _state(agents->context().groupCount, _index) {}

void ReplicaManagerI::createNodes() {
    for (int index = 0; index < _agents->context().groupCount; ++index) {
        ObjectId id;
        if (!decodeObjectId(_adapter->getReplicaObjectIdText(index, Name), id))
            throw Exception("invalid replica parameters");
        _nodes.push_back(makeHandle<ReplicaNodeI>(_index, index, _agents->createAgent(id, nullptr, false)));
        if (index != _index)
            _others.push_back(_nodes.back());
    }
}

bool ReplicaManagerI::activate() {
    return _active = _adapter->activate(0);
}

// The connections are closed next, and would take the notices with them. Who misses one all the same finds out later.
void ReplicaManagerI::deactivate() {
    if (!_active.exchange(false))
        return;
    const auto allTold = std::make_shared<Event>();
    const auto untold = std::make_shared<std::atomic<size_t>>(_nodes.size());
    const Handle<AgentAsync> onTold = makeAsync([allTold, untold](int, const Handle<IputStream>&) {
        if (--*untold == 0)
            allTold->set();
    });
    for (const Handle<ReplicaNodeI>& node : _nodes)
        node->agent.replicaShutdown_begin(onTold, _index);
    allTold->wait(FarewellPatience);
    _adapter->deactivate();
}

void ReplicaManagerI::close() {
    _adapter->removeServer(Name);
    // The application keeps the adapter, which must not stand in the way of a later one of its name.
    _adapter->setLocalCall(false);
    _listener = nullptr;
}

void ReplicaManagerI::schd() {
    if (!_active)
        return;
    std::unique_lock lock(_mutex);
    const ReplicaState::Task task = _state.step(survey());
    const ReplicaState stepped = _state;
    lock.unlock();

    perform(task, stepped);
    const ReplicaReport own = state().report();
    for (const Handle<ReplicaNodeI>& node : _others)
        node->schd(own);
}

void ReplicaManagerI::perform(ReplicaState::Task task, const ReplicaState& state) {
    const Handle<ReplicaListener> listener = _listener;
    const int previous = state.previousMaster();
    const int master = state.reign().master;
    switch (task) {
    case ReplicaState::Task::SyncMaster:
        guarded("ReplicaListener::onMasterSync",
                [&] { listener ? listener->onMasterSync(previous) : masterSyncDone(); });
        return;
    case ReplicaState::Task::SyncSlave:
        guarded("ReplicaListener::onSlaveSync",
                [&] { listener ? listener->onSlaveSync(previous, master) : slaveSyncDone(master); });
        return;
    case ReplicaState::Task::Canvass:
        return canvass(state.reign().term);
    case ReplicaState::Task::None:
        return;
    }
}

void ReplicaManagerI::canvass(int term) {
    for (const Handle<ReplicaNodeI>& node : _others) {
        const auto onVote = [self = Handle<ReplicaManagerI>(this), term,
                             voter = node->index](int result, const Handle<IputStream>& reply) {
            self->countVote(term, voter, ReplicaAgent::electionMasterStart_end(result, reply));
        };
        node->agent.electionMasterStart_begin(makeAsync(onVote), _index, term);
    }
    countVote(term, _index, true);
}

void ReplicaManagerI::countVote(int term, int voter, bool inFavour) {
    std::unique_lock lock(_mutex);
    const ReplicaState::Verdict verdict = _state.countVote(term, voter, inFavour, survey());
    lock.unlock();
    if (verdict == ReplicaState::Verdict::None)
        return;
    for (const Handle<ReplicaNodeI>& node : _others)
        node->agent.electionMasterStop_begin(nullptr, _index, term, verdict == ReplicaState::Verdict::Elected);
}

// The caller holds the lock.
ReplicaState::Group ReplicaManagerI::survey() {
    ReplicaState::Group group;
    for (const Handle<ReplicaNodeI>& node : _nodes)
        group.push_back(node->index == _index ? ReplicaView{ReplicaView::Up, _state.report()} : node->view());
    return group;
}

ReplicaState ReplicaManagerI::state() {
    std::lock_guard lock(_mutex);
    return _state;
}

void ReplicaManagerI::updateStatistics() {
    _agents->context().statistics.set("ReplicaState", state().phaseName());
}

bool ReplicaManagerI::replicaUpdate(const Handle<ServerCall>&, const int& index, const bool& synced, const int& master,
                                    const int& term, bool& ownSynced, int& ownMaster, int& ownTerm) {
    require(isMember(index));
    _nodes[index]->markUp({{master, term}, synced});
    const ReplicaReport own = state().report();
    ownSynced = own.synced;
    ownMaster = own.reign.master;
    ownTerm = own.reign.term;
    return true;
}

bool ReplicaManagerI::replicaShutdown(const Handle<ServerCall>&, const int& index) {
    require(isMember(index));
    _nodes[index]->markDown();
    return true;
}

bool ReplicaManagerI::electionMasterStart(const Handle<ServerCall>&, const int& candidate, const int& term) {
    require(isMember(candidate) && candidate != _index);
    std::lock_guard lock(_mutex);
    return _state.voteFor({candidate, term});
}

bool ReplicaManagerI::electionMasterStop(const Handle<ServerCall>&, const int& candidate, const int& term,
                                         const bool& elected) {
    std::lock_guard lock(_mutex);
    return _state.acceptVerdict({candidate, term}, elected);
}

bool ReplicaManagerI::isMaster() {
    return state().phase() == ReplicaState::Master;
}

bool ReplicaManagerI::isMasterSync(int& previousMaster) {
    const ReplicaState now = state();
    if (now.phase() != ReplicaState::MasterSync)
        return false;
    previousMaster = now.previousMaster();
    return true;
}

bool ReplicaManagerI::isSlave(int& master) {
    const ReplicaState now = state();
    if (now.phase() != ReplicaState::Slave)
        return false;
    master = now.reign().master;
    return true;
}

bool ReplicaManagerI::isSlaveSync(int& previousMaster, int& master) {
    const ReplicaState now = state();
    if (now.phase() != ReplicaState::SlaveSync)
        return false;
    previousMaster = now.previousMaster();
    master = now.reign().master;
    return true;
}

bool ReplicaManagerI::isReplicaUp(int index) {
    return index == _index ? _active.load() : isMember(index) && _nodes[index]->view().presence == ReplicaView::Up;
}

void ReplicaManagerI::masterSyncDone() {
    if (std::lock_guard lock(_mutex); !_state.masterSyncDone())
        return;
    if (const Handle<ReplicaListener> listener = _listener)
        listener->onMasterReady();
}

void ReplicaManagerI::slaveSyncDone(int master) {
    if (std::lock_guard lock(_mutex); !_state.slaveSyncDone(master))
        return;
    if (const Handle<ReplicaListener> listener = _listener)
        listener->onSlaveReady(master);
}

bool ReplicaManagerI::addServer(const String& identity, const Handle<ObjectServer>& server) {
    return _adapter->addServer(identity, server, false);
}

Handle<ObjectAgent> ReplicaManagerI::createMasterAgent(const String& identity) {
    const int master = state().report().reign.master;
    return master < 0 ? nullptr : createReplicaAgent(identity, master);
}

Handle<ObjectAgent> ReplicaManagerI::createReplicaAgent(const String& identity, int index) {
    return _agents->createAgent(_adapter->getReplicaObjectIdText(index, identity), nullptr);
}

} // namespace Common
