#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <array>

namespace rtc::qod {

/// How long after a packet of sound its copies follow on a lossy link; where one or two are enough, the first of these.
/// Losses come in bursts, which a copy sent at once would hardly outlast. The last one comes later than the jitter
/// buffer waits, and still saves most of the packet.
inline constexpr std::array<Ms, 3> SoundCopiesAfterMs{20, 10, 30};
/// Copies go on for so long after a packet has been lost.
inline constexpr Ms CopyAfterLossMs = 10'000;

} // namespace rtc::qod
