#pragma once

#include <functional>

namespace support {

/// Waits for other threads to make `condition` true, and runs `meanwhile` (say, a step of a driven clock) between
/// looks. It gives up only after far longer than any machine needs, so it never measures anything.
[[nodiscard]] bool eventually(const std::function<bool()>& condition, const std::function<void()>& meanwhile = {});

} // namespace support
