#pragma once

#include "app/base/Signal.h"

namespace mirovo {

/// What the shell knows of the service that keeps a meeting going, the host's or the guest's.
class RoomService {
public:
    enum class Role { Seller, Buyer };

    virtual ~RoomService() = default;

    /// Leaves the conference and the room's socket, then completes or fails.
    virtual Signal<Unit> exitRoom() = 0;

    /// Null when the role has none.
    static std::shared_ptr<RoomService> currentService(Role role);
    static void setCurrentService(Role role, std::shared_ptr<RoomService> service);

    /// Has the role's current service exit its room, unless it is doing so. At the end, good or bad, it is current no
    /// more.
    static void leave(Role role);
    /// Sends once, as soon as no room is being left.
    static Signal<Unit> whenLeft();

private:
    bool _isLeaving = false;
};

} // namespace mirovo
