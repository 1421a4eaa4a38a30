#pragma once

#include <optional>
#include <vector>

namespace Common {

/// A master, and the random number of the election that made it.
struct Reign {
    int master = -1;
    int term = 0;

    bool operator==(const Reign&) const = default;
};

/// The status that a member reports to the others.
struct ReplicaReport {
    Reign reign;
    bool synced = false;
};

/// What is known of one member.
struct ReplicaView {
    enum Presence { Unknown, Up, Down };

    Presence presence = Unknown;
    ReplicaReport report;
};

/// The rules by which one member finds its role. It sends nothing and has no lock: it says what is to be done.
class ReplicaState {
public:
    enum Phase {
        Init,
        ElectionMaster,
        ElectionSlave,
        WaitMasterSync,
        MasterSync,
        Master,
        WaitSlaveSync,
        SlaveSync,
        Slave,
    };
    enum class Task { None, SyncMaster, SyncSlave, Canvass };
    enum class Verdict { None, Elected, Rejected };
    /// Every member by its index, this one too.
    using Group = std::vector<ReplicaView>;

    ReplicaState(int count, int index);

    Phase phase() const { return _phase; }
    const char* phaseName() const;
    Reign reign() const { return _reign; }
    int previousMaster() const { return _previousMaster; }
    ReplicaReport report() const;

    /// After `Canvass` the caller asks all others for their votes, and then casts this member's own.
    Task step(const Group& group);
    /// The caller announces a verdict to all other members. None is reached before this member's own vote, which it
    /// casts after sending its vote requests; so no member gets the result before the request.
    Verdict countVote(int term, int voter, bool inFavour, const Group& group);

    // Each is false when it doesn't fit the phase.
    bool voteFor(Reign candidate);
    bool acceptVerdict(Reign candidate, bool elected);
    bool masterSyncDone();
    bool slaveSyncDone(int master);

private:
    struct Ballot {
        int votes = 0;
        int replies = 0;
        bool hasOwnVote = false;
    };

    bool isSynced() const { return _phase == Master || _phase == Slave; }
    int majority() const { return _count / 2 + 1; }
    bool isLeftAlone(const Group& group) const;
    bool isScanDue() const;
    std::optional<Reign> findMaster(const Group& group) const;
    bool mayStand(const Group& group) const;
    void adopt(Reign reign);
    void enter(Phase phase, Reign reign);

    const int _count;
    const int _index;
    Phase _phase = Init;
    Reign _reign;
    int _previousMaster = -1;
    unsigned _electionTicks;
    unsigned _adoptionTicks;
    Ballot _ballot;
};

} // namespace Common
