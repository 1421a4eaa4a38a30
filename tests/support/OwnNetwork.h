#pragma once

#include <string>

namespace support {

/// Gives this thread, and those that it starts from now on, a network of their own and the right to change it. There is
/// no interface but loopback, which is up. False where a process may not have that.
[[nodiscard]] bool enterOwnNetwork();

} // namespace support
