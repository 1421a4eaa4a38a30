#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <array>

namespace rtc::qod {

/// How long after a packet of sound its copies follow on a lossy link, beginning with the one that is sent first when
/// there is room for few. Losses come in bursts, which a copy sent at once would hardly outlast. The jitter buffer
/// waits for the first two; the third comes a little late, and still saves most of the packet.
inline constexpr std::array<Ms, 3> SoundCopiesAfterMs{20, 10, 30};
/// Copies go on for so long after a packet has been lost.
inline constexpr Ms CopyAfterLossMs = 10'000;

} // namespace rtc::qod
