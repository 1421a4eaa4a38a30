#pragma once

#include "rtc/media/video/codecs/Coding.h"

namespace qivmme::h264 {

/// "H264": RFC 6184, which other programs understand.
const Coding& plainCoding();
/// "H264-SVC": our own format, in which a LayerHeader stands before each payload.
const Coding& layeredCoding();

} // namespace qivmme::h264
