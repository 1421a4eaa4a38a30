#pragma once

#include "rtc/media/video/codecs/Coding.h"

namespace qivmme::vp8 {

/// "VP8", in the payloads of RFC 7741. A frame is one unit.
const Coding& coding();

} // namespace qivmme::vp8
