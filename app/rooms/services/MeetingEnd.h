#pragma once

#include "app/data/Room.h"

namespace mirovo {

/// Has the service record that a meeting is over, which is what its host is paid for. The host is told if that fails.
/// Unless the service has refused it, it is tried again while the app runs and the host is logged in, after ever longer
/// waits.
void recordEnd(const Ref<Room>& room);

/// The host goes on with this meeting, so an end that isn't recorded yet no longer counts.
void withdrawEnd(const Ref<Room>& room);

} // namespace mirovo
