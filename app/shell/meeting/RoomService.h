#pragma once

#include "app/base/Signal.h"

#include <QString>

namespace mirovo {

/// What the shell knows of the service that keeps a meeting going, the host's or the guest's.
class RoomService {
public:
    enum class Role { Seller, Buyer };

    virtual ~RoomService() = default;

    /// Leaves the conference and the room's socket, then completes or fails.
    virtual Signal<Unit> exitRoom() = 0;
    /// Sends the text for the user once the meeting is over.
    virtual Signal<QString> endNotice() const { return Signal<QString>::never(); }
    /// Sends the text for a user who is out of the room while the meeting goes on, and has to enter it again.
    virtual Signal<QString> lossNotice() const { return Signal<QString>::never(); }
    /// Sends, at once and within a second of each change, the word for a user who doesn't see the room: that the others
    /// see or hear them, or else that the meeting is paused. It is empty when there is nothing to tell.
    virtual Signal<QString> statusNotice() const { return Signal<QString>::just({}); }
};

} // namespace mirovo
