#pragma once

#include "app/base/MainQueue.h"
#include "app/data/Room.h"

#include <map>

namespace mirovo {

/// The ends of meetings that the service hasn't recorded yet. A host is paid only for those that it has, so each is
/// sent until the service has answered: after ever longer waits, and whenever its host signs in. They are kept in
/// memory; a host who comes back after a restart finds the time used up, and the way into the room records the end.
/// Main thread only.
class MeetingEnds {
public:
    using SlotId = QString;

    static MeetingEnds& shared();

    /// The meeting in that room is over. Its host is told if the service refuses to record that, or can't be reached
    /// for some seconds; a user whose login has expired is asked to sign in.
    void record(const Ref<Room>& room);
    /// Whether the service has yet to record the end of that meeting.
    bool isOwed(const SlotId& id) const { return _ends.contains(id); }
    /// For the host's way back into that meeting: its end isn't sent while `entry` runs, which begins once the service
    /// has answered a request under way, or after a few seconds. An entry that fails or is given up changes
    /// nothing: the end is sent again.
    Signal<Unit> holdDuring(const SlotId& id, const Signal<Unit>& entry);
    /// The host goes on with the meeting, so an end that isn't recorded yet no longer counts.
    void withdraw(const SlotId& id) { _ends.erase(id); }
    /// For a login that is about to end: sends all of them again, and then a value once the service has answered, or
    /// after a few seconds.
    Signal<Unit> tryOnceMore();

private:
    struct End {
        Ref<Room> room;
        MainQueue::Duration wait;
        /// Whether a request may have reached the service, though its answer hasn't come.
        bool mayBeRecorded = false;
        /// Whether the host has been told that it isn't recorded.
        bool isTold = false;
        bool isHeld = false;
        /// The request, or the wait for the next.
        std::unique_ptr<DisposeBag> work = std::make_unique<DisposeBag>();
    };

    MeetingEnds();
    Signal<Unit> whenAnswered() const;
    void release(const SlotId& id);
    void sendAll();
    void send(const SlotId& id, End& end);
    void onFailure(const SlotId& id, const Error& error, bool mayHaveBeenRecorded);

    std::map<SlotId, End> _ends;
    Property<int> _requests;
    DisposeBag _bag;
};

} // namespace mirovo
