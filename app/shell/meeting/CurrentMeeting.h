#pragma once

#include "app/base/Property.h"
#include "app/shell/meeting/RoomService.h"
#include "app/shell/routes/Routes.h"

namespace mirovo {

/// The meeting that the user is in, with its record, the user's role and the service that keeps it going. There is one
/// at most, since a phone has one camera and one room socket. It outlives its screen when that is minimised, and the
/// login under which it was entered when that merely expires. Main thread only.
class CurrentMeeting {
public:
    using Role = RoomService::Role;

    static CurrentMeeting& shared();

    /// Null when the user is in no meeting in that role.
    std::shared_ptr<RoomService> currentService(Role role) const;
    bool isRunBy(const std::shared_ptr<RoomService>& service) const { return _service && _service == service; }
    /// Whether `meeting` is this one's record, and so the screen that has it was brought back.
    bool hasRecord(const route::Meeting& meeting) const;

    /// From the first step of the way in. The meeting before must have been left.
    void enter(route::Meeting record, Role role, std::shared_ptr<RoomService> service);
    /// The way in is over, and the user is in the room.
    void arrive();
    bool isOnTheWayIn() const { return _service && !_hasArrived; }
    /// Sends in `arrive`, but not for whoever comes back into the room that they were in last.
    Signal<Unit> arriving() const { return _arriving; }
    /// Has the room's screen minimise the meeting, as its own button does. On the way in there is none to minimise.
    void putAway() { _puttingAway.send(); }
    Signal<Unit> puttingAway() const { return _puttingAway; }
    /// Its screen goes, and the return-to-room bar stands for it. When it ends there, the user is told and the meeting
    /// is left. When only the room is lost, the user is told too, and the bar is the way back.
    void minimise();
    /// The `statusNotice` of the service whose meeting was minimised last.
    Signal<QString> statusNotice() const { return _status.signal(); }
    /// Presents the screen of a minimised meeting.
    void bringBack();
    /// Has the service exit its room, unless it is doing so. At the end, good or bad, there is no current meeting. The
    /// service itself may call this: it lives at least to the end of the present turn of the main loop.
    void leave();
    /// For a meeting that is lost, or whose screen is destroyed: without the service there is nothing to wait for.
    void drop();

    /// Sends when `leave` begins, also after `drop`: the room's screen closes itself.
    Signal<Unit> leaving() const { return _leaving; }
    /// Sends once, as soon as no meeting is being left.
    Signal<Unit> whenLeft() const;

private:
    CurrentMeeting() = default;
    void endMinimised();

    route::Meeting _record;
    Role _role = Role::Buyer;
    std::shared_ptr<RoomService> _service;
    bool _hasArrived = false;
    QString _lastOrderId;
    Subject<> _arriving;
    Property<QString> _status;
    Property<bool> _isLeaving;
    Subject<> _puttingAway;
    Subject<> _leaving;
    DisposeBag _notices;
};

} // namespace mirovo
