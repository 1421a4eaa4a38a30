#include "rtc/src/Common/runtime/replicas/ReplicaState.h"

#include "Common/Random.h"
#include "Common/Time.h"

#include <algorithm>
#include <climits>

namespace Common {
namespace {

/// What an election, and the syncing after it, may take before the member looks round again.
constexpr unsigned Patience = 30'000;
/// A new member listens for this long before it stands itself.
constexpr unsigned FirstElectionDelay = 6000;
constexpr unsigned LongAgo = 3'600'000;

bool isUp(const ReplicaView& member) {
    return member.presence == ReplicaView::Up;
}

bool claimsMastery(const ReplicaState::Group& group, int index) {
    return isUp(group[index]) && group[index].report.reign.master == index;
}

bool hasWaited(unsigned sinceTicks) {
    return getCurTicks() - sinceTicks >= Patience;
}

} // namespace

ReplicaState::ReplicaState(int count, int index)
    : _count(count), _index(index), _electionTicks(getCurTicks() - (Patience - FirstElectionDelay)),
      _adoptionTicks(getCurTicks()) {}

const char* ReplicaState::phaseName() const {
    constexpr const char* Names[] = {"Init",   "ElectionMaster", "ElectionSlave", "WaitMasterSync", "MasterSync",
                                     "Master", "WaitSlaveSync",  "SlaveSync",     "Slave"};
    return Names[_phase];
}

ReplicaReport ReplicaState::report() const {
    return _phase < WaitMasterSync ? ReplicaReport() : ReplicaReport{_reign, isSynced()};
}

ReplicaState::Task ReplicaState::step(const Group& group) {
    if (_phase == WaitMasterSync) {
        _phase = MasterSync;
        return Task::SyncMaster;
    }
    if (_phase == WaitSlaveSync) {
        const ReplicaView& master = group[_reign.master];
        if (isUp(master) && master.report.reign == _reign && master.report.synced) {
            _phase = SlaveSync;
            return Task::SyncSlave;
        }
    }
    if (_phase == ElectionSlave && hasWaited(_electionTicks))
        enter(Init, {});
    if (!isScanDue())
        return Task::None;

    if (const std::optional<Reign> found = findMaster(group)) {
        // So that an election follows at once when this master is lost.
        _electionTicks = getCurTicks() - LongAgo;
        adopt(*found);
        return Task::None;
    }
    if (!hasWaited(_electionTicks))
        return Task::None;
    enter(Init, {});
    if (!mayStand(group))
        return Task::None;

    enter(ElectionMaster, {_index, int(getRand(UINT_MAX))});
    _electionTicks = getCurTicks();
    _ballot = {};
    return Task::Canvass;
}

bool ReplicaState::isScanDue() const {
    return _phase == Init || isSynced() || (_phase >= WaitMasterSync && hasWaited(_adoptionTicks));
}

// In a group of two a master needs no follower, only no rival.
std::optional<Reign> ReplicaState::findMaster(const Group& group) const {
    for (int index = 0; index < _count; ++index) {
        if (!claimsMastery(group, index))
            continue;
        const Reign reign = group[index].report.reign;
        const auto follows = [&](const ReplicaView& member) { return isUp(member) && member.report.reign == reign; };
        if (std::count_if(group.begin(), group.end(), follows) >= majority() ||
            (_count == 2 && !claimsMastery(group, 1 - index)))
            return reign;
    }
    return std::nullopt;
}

// Only the lowest member that is up stands, and only when it could win.
bool ReplicaState::mayStand(const Group& group) const {
    return std::none_of(group.begin(), group.begin() + _index, isUp) &&
           (std::count_if(group.begin(), group.end(), isUp) >= majority() || isLeftAlone(group));
}

bool ReplicaState::isLeftAlone(const Group& group) const {
    return _count == 2 && group[1 - _index].presence == ReplicaView::Down;
}

ReplicaState::Verdict ReplicaState::countVote(int term, int voter, bool inFavour, const Group& group) {
    if (_phase != ElectionMaster || _reign.term != term)
        return Verdict::None;
    ++_ballot.replies;
    _ballot.votes += inFavour;
    _ballot.hasOwnVote |= voter == _index;
    if (!_ballot.hasOwnVote)
        return Verdict::None;

    const bool hasMajority = _ballot.votes >= majority();
    if (hasMajority || isLeftAlone(group)) {
        adopt(_reign);
        return hasMajority ? Verdict::Elected : Verdict::None;
    }
    if (_ballot.replies < _count)
        return Verdict::None;
    enter(Init, {});
    return Verdict::Rejected;
}

bool ReplicaState::voteFor(Reign candidate) {
    if (_phase == ElectionMaster || _phase == ElectionSlave)
        return _reign == candidate;
    enter(ElectionSlave, candidate);
    _electionTicks = getCurTicks();
    return true;
}

bool ReplicaState::acceptVerdict(Reign candidate, bool elected) {
    if (_phase != ElectionSlave || _reign != candidate)
        return false;
    if (elected)
        adopt(candidate);
    else
        enter(Init, {});
    return true;
}

bool ReplicaState::masterSyncDone() {
    if (_phase != MasterSync)
        return false;
    _phase = Master;
    return true;
}

bool ReplicaState::slaveSyncDone(int master) {
    if (_phase != SlaveSync || _reign.master != master)
        return false;
    _phase = Slave;
    return true;
}

void ReplicaState::adopt(Reign reign) {
    if (_phase >= WaitMasterSync && _reign == reign)
        return;
    enter(reign.master == _index ? WaitMasterSync : WaitSlaveSync, reign);
    _adoptionTicks = getCurTicks();
    if (_previousMaster == reign.master)
        _previousMaster = -1;
}

// Only a master that this member was in step with counts as a previous one.
void ReplicaState::enter(Phase phase, Reign reign) {
    if (isSynced())
        _previousMaster = _reign.master;
    _phase = phase;
    _reign = reign;
}

} // namespace Common
