#pragma once

namespace mirovo {

/// Stops the X server's own screen saver and power saving, or lets them go on. The server counts the calls, and forgets
/// them with the program. Without an X display it does nothing.
void suspendXScreenSaver(bool suspended);

} // namespace mirovo
